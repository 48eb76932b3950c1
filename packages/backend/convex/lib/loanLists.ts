import type { ExpressionOrValue, FilterBuilder, NamedTableInfo } from "convex/server";
import type { DataModel, Doc, Id } from "../_generated/dataModel";
import type { QueryCtx } from "../_generated/server";
import type { LoanTableDisplay } from "../model/loanViews/display";
import {
  activeLoanFilters,
  filterThreshold,
  lowerCase,
  type LoanFilter,
  RETIRED_STATUS_FILTER,
} from "../model/loanViews/filters";
import {
  CLOSED_WINDOW,
  defaultLoanTableDisplay,
  type LoanListView,
  loanViewDefinition,
} from "../model/loanViews/views";
import { fail } from "./errors";

/** Whose loans a list holds. */
export type LoanScope =
  | { field: "orgId"; id: Id<"organizations"> }
  | { field: "teamId"; id: Id<"teams"> }
  | { field: "assignedLoanOfficerId"; id: Id<"organizationMemberships"> };

interface LoanListOptions {
  scope: LoanScope;
  view: LoanListView;
  filters: LoanFilter[];
  display?: LoanTableDisplay | undefined;
  /** End of the 30 days that the Closed list shows. */
  now: number;
}

/** One list as one indexed query, ready for paging. */
export function queryLoans(ctx: QueryCtx, { scope, view, filters, display, now }: LoanListOptions) {
  const index = indexOf(scope, display ?? { ...defaultLoanTableDisplay(view), groupBy: "none" });
  const windowed = view === "closed" && index.endsWith("_closedAt");
  return (
    ctx.db
      .query("newLoans")
      // Every scope has the same indexes; the types follow the organisation's.
      .withIndex(index as "by_orgId_closedAt", (q) => {
        const range = q.eq(scope.field as "orgId", scope.id as Id<"organizations">);
        return windowed ? range.gte("closedAt", now - CLOSED_WINDOW).lte("closedAt", now) : range;
      })
      .order(display?.direction ?? "desc")
      .filter((q) => q.and(...viewConditions(q, view, now), ...activeLoanFilters(filters).map((f) => condition(q, f))))
  );
}

/** Groups stand together because their field leads the index; a date that groups also orders. */
function indexOf({ field }: LoanScope, { groupBy, orderBy }: Pick<LoanTableDisplay, "groupBy" | "orderBy">): string {
  return groupBy === "stage" || groupBy === "state" ? `by_${field}_${groupBy}_${orderBy}` : `by_${field}_${orderBy}`;
}

type Builder = FilterBuilder<NamedTableInfo<DataModel, "newLoans">>;
type Condition = ExpressionOrValue<boolean>;
type Column = keyof Doc<"newLoans">;

function viewConditions(q: Builder, view: LoanListView, now: number): Condition[] {
  const { states, stages, priorities } = loanViewDefinition(view);
  const conditions = [isOneOf(q, "state", states)];
  if (stages) conditions.push(isOneOf(q, "stage", stages));
  if (priorities) conditions.push(isOneOf(q, "qualifiedPriority", priorities));
  if (view === "closed") {
    conditions.push(q.gte(q.field("closedAt"), now - CLOSED_WINDOW), q.lte(q.field("closedAt"), now));
  }
  return conditions;
}

const COLUMNS: Record<Exclude<LoanFilter["field"], "status">, Column> = {
  _creationTime: "receivedAt",
  assignedUserId: "assignedLoanOfficerId",
  closedAt: "closedAt",
  lastContactedAt: "lastContactedAt",
  leadProviderCampaignId: "campaignId",
  leadProviderId: "leadSourceId",
  loanPurpose: "loanPurpose",
  salesMilestone: "salesMilestone",
  stage: "stage",
  state: "state",
  subjectPropertyState: "subjectPropertyState",
  updatedAt: "updatedAt",
};

/** `matchesLoanFilter` in the database's terms. */
function condition(q: Builder, filter: LoanFilter): Condition {
  if (filter.field === "status") fail(RETIRED_STATUS_FILTER);
  const column = COLUMNS[filter.field];
  const values = filter.field === "subjectPropertyState" ? lowerCase(filter.values) : filter.values;
  switch (filter.operator) {
    case "equals":
    case "is_any_of":
      return isOneOf(q, column, values);
    case "not_equals":
    case "is_not_any_of":
      return q.not(isOneOf(q, column, values));
    case "empty":
      return isOneOf(q, column, [undefined, ""]);
    case "not_empty":
      return q.not(isOneOf(q, column, [undefined, ""]));
    case "after":
      return q.gt(q.field(column), filterThreshold(filter.values[0]));
    case "before":
      // A missing value sorts before every number.
      return q.and(q.neq(q.field(column), undefined), q.lt(q.field(column), filterThreshold(filter.values[0])));
    default:
      return filter satisfies never;
  }
}

function isOneOf(q: Builder, column: Column, values: readonly unknown[]): Condition {
  const field = q.field(column);
  return q.or(...values.map((value) => q.eq(field, value as typeof field)));
}
