export interface NavigatorOption {
  name: string;
  route: string;
  /** Keys pressed one after another. */
  sequence: readonly ["G", "I" | "M" | "S"];
}

/** The screens that two keys open from anywhere. */
export const NAVIGATOR_OPTIONS: readonly NavigatorOption[] = [
  { name: "Inbox", route: "/inbox", sequence: ["G", "I"] },
  { name: "My Loans", route: "/my-loans", sequence: ["G", "M"] },
  { name: "Settings", route: "/settings/preferences", sequence: ["G", "S"] },
];
