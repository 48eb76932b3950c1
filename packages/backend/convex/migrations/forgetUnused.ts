import { withoutSecrets } from "../lib/connections/connections";
import { changeRows } from "./migration";

// What nothing ever asked for.

export const forgetPriorities = changeRows("leadProviders", ({ priority }) =>
  priority === undefined ? null : { priority: undefined },
);

export const showAllChats = changeRows("chats", ({ isHidden }) =>
  isHidden === undefined ? null : { isHidden: undefined },
);

export const forgetFirstReasoning = changeRows("agentOptions", ({ defaultReasoningLevel }) =>
  defaultReasoningLevel === undefined ? null : { defaultReasoningLevel: undefined },
);

/** Where a company keeps its loans is told by what it has connected. */
export const forgetLoanSystems = changeRows("organizations", ({ los }) =>
  los === undefined ? null : { los: undefined },
);

/** Letters have the company's website and its uploaded logo. */
export const forgetSecondSites = changeRows("marketingSettings", ({ customDomain, squareLogoUrl }) =>
  customDomain === undefined && squareLogoUrl === undefined
    ? null
    : { customDomain: undefined, squareLogoUrl: undefined },
);

/** What begins for new leads is named as its sequence. */
export const forgetLeadNames = changeRows("sequences", ({ name }) => (name === undefined ? null : { name: undefined }));

/** A run is named as its loan is now. */
export const forgetRunLabels = changeRows("sequenceRuns", ({ loanLabel }) =>
  loanLabel === undefined ? null : { loanLabel: undefined },
);

/** Credit agencies are switched off and on again with the login that they have. */
export const forgetDisconnected = changeRows("orgConnections", ({ status, config }) =>
  status === "disabled" && config && config.category !== "credit" ? { config: withoutSecrets(config) } : null,
);
