import { salesStage } from "@velto/loan/derived-standing";
import type { LoanGroupField } from "@velto/loan/views/display";
import {
  LOAN_PIPELINE_LABELS,
  LOAN_PIPELINE_ORDER,
  LOAN_SALES_LABELS,
  LOAN_STAGE_LABELS,
  LOAN_STATE_LABELS,
  type LoanSalesMilestone,
} from "@velto/loan/loan-lifecycle";
import { getDateGroupingValue, groupDateFormatter, relativeDateGroups } from "./dates";
import type { LoanRow } from "@/lib/records/loan-lists";

/** Everything that a loan list can be grouped by: what members choose, and what pages choose for them. */
export type LoanGrouping = LoanGroupField | "pipelineStatus" | "salesMilestone" | "nextAppointmentAt" | "_creationTime";

/** The furthest sales conversations first. */
export const LOAN_SALES_ORDER: readonly LoanSalesMilestone[] = [
  "committed",
  "presented",
  "qualified",
  "attempted",
  "contacted",
  "new",
];

export interface LoanGroup {
  id: string;
  /** Never empty. */
  rows: LoanRow[];
}

interface GroupingOptions {
  groupBy: LoanGrouping;
  /** The rows came in the order of their groups; keep it. */
  serverOrdered: boolean;
  /** Start of the local day that relative dates count from. */
  today: number;
}

/** Splits the loaded rows into their groups, each in the order of the rows. */
export function groupLoans(rows: readonly LoanRow[], { groupBy, serverOrdered, today }: GroupingOptions): LoanGroup[] {
  const valueOf = groupingValue(groupBy, today);
  const groups = new Map<string, LoanRow[]>();
  for (const row of rows) {
    const value = valueOf(row);
    const group = groups.get(value);
    if (group) group.push(row);
    else groups.set(value, [row]);
  }
  const ordered = [...groups].map(([value, members]) => ({ id: `${groupBy}:${value}`, value, rows: members }));
  const order = serverOrdered ? undefined : groupOrder(groupBy);
  // Values that the order doesn't know come first.
  return order ? ordered.toSorted((a, b) => order.indexOf(a.value) - order.indexOf(b.value)) : ordered;
}

function groupingValue(groupBy: LoanGrouping, today: number): (row: LoanRow) => string {
  switch (groupBy) {
    case "none":
      return () => "";
    case "contactSortAt": {
      const dateGroup = relativeDateGroups(today);
      return (row) => dateGroup(lastActivityAt(row));
    }
    case "stage":
    case "state":
    case "pipelineStatus":
      return (row) => row[groupBy];
    case "salesMilestone":
      return (row) => salesStage(row) ?? "";
    case "_creationTime":
      return (row) => getDateGroupingValue(row.receivedAt);
    case "updatedAt":
    case "closedAt":
    case "nextAppointmentAt":
      return (row) => getDateGroupingValue(row[groupBy]);
    default:
      return groupBy satisfies never;
  }
}

const lastActivityAt = (row: LoanRow): number => row.contactSortAt ?? row.updatedAt;

function groupOrder(groupBy: LoanGrouping): readonly string[] | undefined {
  if (groupBy === "pipelineStatus") return LOAN_PIPELINE_ORDER;
  if (groupBy === "salesMilestone") return LOAN_SALES_ORDER;
  return groupBy === "stage" ? Object.keys(LOAN_STAGE_LABELS) : undefined;
}

/** Heading of a group, read from its first loan. */
export function getGroupLabel(loan: LoanRow | undefined, groupBy: LoanGrouping, today: number): string {
  switch (groupBy) {
    case "none":
      return "";
    case "contactSortAt":
      return loan ? relativeDateGroups(today)(lastActivityAt(loan)) : "Unknown date";
    case "state":
      return loan ? LOAN_STATE_LABELS[loan.state] : "Unknown Status";
    case "stage":
      return loan ? LOAN_STAGE_LABELS[loan.stage] : "Unknown Stage";
    case "pipelineStatus":
      return loan ? LOAN_PIPELINE_LABELS[loan.pipelineStatus] : "Unknown Status";
    case "salesMilestone": {
      const reached = loan && salesStage(loan);
      return reached ? LOAN_SALES_LABELS[reached] : "Unspecified";
    }
    case "updatedAt":
      return dateLabel("Updated ", loan?.updatedAt);
    case "closedAt":
      return dateLabel("Funded ", loan?.closedAt);
    case "_creationTime":
      return dateLabel("Created ", loan?.receivedAt);
    case "nextAppointmentAt":
      return loan?.nextAppointmentAt ? dateLabel("", loan.nextAppointmentAt) : "No appointment scheduled";
    default:
      return groupBy satisfies never;
  }
}

const dateLabel = (prefix: string, time: number | undefined): string =>
  time === undefined ? "Unknown date" : prefix + groupDateFormatter.format(time);
