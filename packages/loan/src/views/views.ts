import { LONGEST } from "@velto/definitions/limits";
import type { Infer } from "convex/values";
import { literals } from "convex-helpers/validators";
import type { LoanStage, LoanState } from "../loan-lifecycle";
import type { LoanTableDisplay } from "./display";

export const LOAN_LIST_VIEWS = ["all", "qualified", "in-process", "closed", "credits", "appointments"] as const;
export const vLoanListView = literals(...LOAN_LIST_VIEWS);
export type LoanListView = Infer<typeof vLoanListView>;

export const VIEW_NAME_RULE = `Enter a name between 1 and ${LONGEST.viewName} characters.`;
export const isViewName = (name: string): boolean => name.length > 0 && name.length <= LONGEST.viewName;

/** The Closed list looks back 30 days. */
export const CLOSED_WINDOW = 2_592_000_000;

interface LoanViewDefinition {
  states: readonly LoanState[];
  stages?: readonly LoanStage[];
  priorities?: readonly number[];
}

const OPEN: LoanViewDefinition = { states: ["active"] };
const DEFINITIONS: Partial<Record<LoanListView, LoanViewDefinition>> = {
  "in-process": { states: ["active", "paused"], stages: ["processing", "underwriting", "closing"] },
  closed: { states: ["active", "paused", "completed"], stages: ["postClosing"] },
  qualified: { states: ["active"], priorities: [1, 2, 3] },
};

export function loanViewDefinition(view: LoanListView): LoanViewDefinition {
  return DEFINITIONS[view] ?? OPEN;
}

export interface LoanInView {
  state: LoanState;
  stage: LoanStage;
  qualifiedPriority?: number | undefined;
  closedAt?: number | undefined;
}

/** Whether a loan belongs to a list, whatever the time: the 30 days of the Closed list are the reader's part. */
export function belongsToLoanView(loan: LoanInView, view: LoanListView): boolean {
  const { states, stages, priorities } = loanViewDefinition(view);
  if (!states.includes(loan.state)) return false;
  if (stages && !stages.includes(loan.stage)) return false;
  if (priorities && !(loan.qualifiedPriority !== undefined && priorities.includes(loan.qualifiedPriority)))
    return false;
  return view !== "closed" || loan.closedAt !== undefined;
}

interface ViewScope {
  scope?: "personal" | "team" | "organization" | undefined;
  teamId?: string | undefined;
  loanScope?: "assigned" | "organization" | undefined;
}

/** Views that were saved before they had a scope belong to their team, or else to the organisation. */
export function getLoanViewScope({ scope, teamId }: ViewScope) {
  return scope ?? (teamId ? "team" : "organization");
}

/** Whose loans a view without a team covers. */
export function getLoanScope(view: ViewScope): "assigned" | "organization" {
  return view.loanScope ?? (getLoanViewScope(view) === "personal" ? "assigned" : "organization");
}

export function defaultLoanTableDisplay(view: LoanListView): LoanTableDisplay {
  switch (view) {
    case "closed":
      return { groupBy: "closedAt", orderBy: "closedAt", direction: "desc" };
    case "all":
    case "qualified":
      return { groupBy: "contactSortAt", orderBy: "contactSortAt", direction: "desc" };
    case "in-process":
      return { groupBy: "stage", orderBy: "updatedAt", direction: "desc" };
    case "credits":
    case "appointments":
      return { groupBy: "updatedAt", orderBy: "updatedAt", direction: "desc" };
    default:
      return view satisfies never;
  }
}
