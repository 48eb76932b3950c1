/** What the administrator decides for all members, in the order of the page. */
export const GENERAL_SWITCHES = [
  {
    field: "enabled",
    label: "Agent Enabled",
    name: "Agent enabled",
    description: "Enable Velto Agent for your organization.",
  },
  {
    field: "zeroDataRetentionEnabled",
    label: "Zero Data Retention",
    name: "Zero data retention",
    description: "Restrict requests to providers that do not retain or train on your prompt data.",
  },
] as const;

export const APPROVAL_SWITCHES = [
  {
    field: "providerAllowlistEnabled",
    label: "Approved Providers Only",
    name: "Approved Providers Only",
    description: "New providers remain disabled until an admin approves them.",
  },
  {
    field: "modelAllowlistEnabled",
    label: "Approved Models Only",
    name: "Approved Models Only",
    description: "Use only the models you select.",
  },
] as const;

export type AgentSwitch = (typeof GENERAL_SWITCHES | typeof APPROVAL_SWITCHES)[number];
