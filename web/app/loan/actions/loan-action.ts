import type { ReactNode } from "react";

/** A step that one takes with the whole loan, from any of its pages. */
export interface LoanAction {
  id: "pull-credit" | "run-findings" | "export-to-arive" | "export-to-encompass" | "get-property-tax";
  label: string;
  icon: ReactNode;
  /** Runs it while the menu is open. */
  hotkey: "C" | "F" | "E" | "N" | "T";
  disabled?: boolean;
  /** What it does, or why it can't be done now. */
  tooltip?: ReactNode;
  run: () => void;
  /** Disabled, its key still runs it: then it says what is missing. */
  explains?: boolean;
}
