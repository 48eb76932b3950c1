import type { ExpressionOrValue, FilterBuilder, NamedTableInfo, PaginationOptions } from "convex/server";
import type { DataModel, Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import type { LoanTableDisplay } from "@velto/loan/views/display";
import {
  activeLoanFilters,
  filterThreshold,
  lowerCase,
  type LoanFilter,
  RETIRED_STATUS_FILTER,
} from "@velto/loan/views/filters";
import { CLOSED_WINDOW, defaultLoanTableDisplay, type LoanListView, loanViewDefinition } from "@velto/loan/views/views";
import { fail } from "../errors";
import { inTime } from "../paging";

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
  /** When the loans of the Closed list were closed; without it, at any time. */
  closed?: { from: number; to: number } | undefined;
}

/** The 30 days of the Closed list. Without an end, they take in what is closed from now on. */
export function closedPeriod(end?: number): { from: number; to: number } {
  return { from: (end ?? Date.now()) - CLOSED_WINDOW, to: end ?? Infinity };
}

const HOUR = 3_600_000;

/**
 * One page of a list. A cursor fits only the very query that gave it, so a Closed list that is read without a time keeps
 * the start of its 30 days in the cursor. It moves by the hour: with each new start the later pages are read again.
 */
export async function readLoanPage(ctx: QueryCtx, options: LoanListOptions, paginationOpts: PaginationOptions) {
  if (options.view !== "closed" || options.closed) return queryLoans(ctx, options).paginate(inTime(paginationOpts));
  const now = closedPeriod();
  const { cursor, endCursor } = paginationOpts;
  const [start] = [cursor, endCursor].flatMap((given) => (given ? [given.split(" ")[0]] : []));
  const from = start === undefined ? Math.floor(now.from / HOUR) * HOUR : Number(start);
  const placeIn = (given: string | null | undefined) => given?.slice(given.indexOf(" ") + 1) ?? null;
  const closed = { from, to: now.to };
  const result = await queryLoans(ctx, { ...options, closed }).paginate(
    inTime({ ...paginationOpts, cursor: placeIn(cursor), endCursor: placeIn(endCursor) }),
  );
  return {
    ...result,
    page: result.page.filter(({ closedAt = 0 }) => closedAt >= now.from),
    continueCursor: `${from} ${result.continueCursor}`,
    splitCursor: result.splitCursor && `${from} ${result.splitCursor}`,
  };
}

/** One list as one indexed query. */
export function queryLoans(ctx: QueryCtx, options: LoanListOptions) {
  const { view, filters, display } = options;
  const scope = scopeOfOfficer(filters) ?? options.scope;
  const { index, column, only } = indexFor({ ...options, scope });
  const closed = view === "closed" ? options.closed : undefined;
  return (
    ctx.db
      .query("newLoans")
      // Every scope has the same indexes; the types follow the organisation's.
      .withIndex(index as "by_orgId_closedAt", (q) => {
        const range = q.eq(scope.field as "orgId", scope.id as Id<"organizations">);
        if (only !== undefined) return range.eq(column as "closedAt", only as never);
        const isByTime = index === `by_${scope.field}_closedAt`;
        return closed && isByTime ? range.gte("closedAt", closed.from).lte("closedAt", closed.to) : range;
      })
      .order(display?.direction ?? "desc")
      .filter((q) =>
        q.and(
          scope === options.scope || q.eq(q.field(options.scope.field), options.scope.id),
          ...viewConditions(q, view, closed),
          ...activeLoanFilters(filters).map((f) => condition(q, f)),
        ),
      )
  );
}

/** A company's loans of one officer are far fewer than all that the officer filter would have to drop. */
function scopeOfOfficer(filters: LoanFilter[]): LoanScope | undefined {
  const officers = activeLoanFilters(filters).flatMap(({ field, operator, values }) =>
    field === "assignedUserId" && (operator === "equals" || operator === "is_any_of") ? [values] : [],
  );
  const [[id, another] = []] = officers;
  return id !== undefined && another === undefined
    ? { field: "assignedLoanOfficerId", id: id as Id<"organizationMemberships"> }
    : undefined;
}

/** Columns that lead an index, and the orders that it has behind them. */
const LEADING = { stage: ["updatedAt"], state: ["updatedAt", "contactSortAt"] };

/**
 * Groups stand together because their field leads the index; a date that groups also orders. A list of one stage or state
 * reads its own loans alone: a hosted deployment reads a list again with each change in what it has looked through.
 */
function indexFor({ scope: { field }, view, filters, display }: LoanListOptions): {
  index: string;
  column?: "stage" | "state";
  only?: string | undefined;
} {
  const { groupBy, orderBy } = display ?? { ...defaultLoanTableDisplay(view), groupBy: "none" };
  const onlyValue = (column: "stage" | "state") => {
    const chosen = activeLoanFilters(filters).filter(
      (filter) => filter.field === column && (filter.operator === "equals" || filter.operator === "is_any_of"),
    );
    const { stages, states } = loanViewDefinition(view);
    return [...chosen.map(({ values }) => values), (column === "stage" ? stages : states) ?? []].find(
      ({ length }) => length === 1,
    )?.[0] as string | undefined;
  };
  const column =
    groupBy === "stage" || groupBy === "state"
      ? groupBy
      : (["stage", "state"] as const).find((each) => LEADING[each].includes(orderBy) && onlyValue(each));
  return column
    ? { index: `by_${field}_${column}_${orderBy}`, column, only: onlyValue(column) }
    : { index: `by_${field}_${orderBy}` };
}

type Builder = FilterBuilder<NamedTableInfo<DataModel, "newLoans">>;
type Condition = ExpressionOrValue<boolean>;
type Column = keyof Doc<"newLoans">;

function viewConditions(q: Builder, view: LoanListView, closed: LoanListOptions["closed"]): Condition[] {
  const { states, stages, priorities } = loanViewDefinition(view);
  const conditions = [isOneOf(q, "state", states)];
  if (stages) conditions.push(isOneOf(q, "stage", stages));
  if (priorities) conditions.push(isOneOf(q, "qualifiedPriority", priorities));
  if (closed) conditions.push(q.gte(q.field("closedAt"), closed.from), q.lte(q.field("closedAt"), closed.to));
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
  const isAmong = (wanted: readonly unknown[]): Condition => {
    if (filter.field !== "salesMilestone") return isOneOf(q, column, wanted);
    // `salesStage` in the database's terms.
    const isLead = q.eq(q.field("stage"), "lead");
    return q.or(q.and(isLead, isOneOf(q, column, wanted)), q.and(q.not(isLead), wanted.includes("committed")));
  };
  switch (filter.operator) {
    case "equals":
    case "is_any_of":
      return isAmong(values);
    case "not_equals":
    case "is_not_any_of":
      return q.not(isAmong(values));
    case "empty":
      return isAmong([undefined, ""]);
    case "not_empty":
      return q.not(isAmong([undefined, ""]));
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
