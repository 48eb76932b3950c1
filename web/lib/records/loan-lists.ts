import { api } from "@velto/backend/convex/_generated/api";
import { type FilterableLoan, matchesLoanFilter, parseLoanFilters } from "@velto/loan/views/filters";
import {
  belongsToLoanView,
  CLOSED_WINDOW,
  getLoanScope,
  type LoanInView,
  type LoanListView,
} from "@velto/loan/views/views";
import type { OptimisticLocalStore } from "convex/browser";
import type { FunctionArgs, FunctionReturnType } from "convex/server";

export type LoanListArguments = FunctionArgs<typeof api.loans.list>;
type Page = FunctionReturnType<typeof api.loans.list>;
type Counts = FunctionReturnType<typeof api.loans.counts>;

/** One loan of a list. A loan that is still being created has no number yet, and so no page. */
export type LoanRow = Omit<Page["page"][number], "identifier"> & { identifier?: string };

/** The fields that decide in which lists a loan appears. */
type LoanInList = FilterableLoan & LoanInView & Partial<Pick<LoanRow, "teamId" | "teamIdentifier">>;

type Scope = Pick<LoanListArguments, "teamIdentifier" | "workspace" | "viewId">;

/** Undefined when this window doesn't know enough to tell. */
function isInScope(store: OptimisticLocalStore, loan: LoanInList, scope: Scope): boolean | undefined {
  const { teamIdentifier, workspace, viewId } = scope;
  if (viewId !== undefined) {
    const view = store.getQuery(api.views.get, { id: viewId });
    if (!view) return undefined;
    if (view.teamId) return loan.teamId === view.teamId;
    if (getLoanScope(view) === "organization") return true;
  } else if (teamIdentifier !== undefined) {
    if (loan.teamIdentifier !== undefined) return loan.teamIdentifier === teamIdentifier;
    const teams = [
      ...(store.getQuery(api.teams.listForOrg, {}) ?? []),
      ...(store.getQuery(api.teams.getMine, {}) ?? []),
    ];
    const team = teams.find(({ identifier }) => identifier === teamIdentifier);
    return team && loan.teamId !== undefined ? team._id === loan.teamId : undefined;
  } else if (workspace) return true;
  const member = store.getQuery(api.organizationMemberships.getSelf, {});
  return member && loan.assignedLoanOfficerId === member._id;
}

function isListedAt(loan: LoanInView, view: LoanListView, time: number): boolean {
  if (!belongsToLoanView(loan, view)) return false;
  const { closedAt } = loan;
  return view !== "closed" || (closedAt !== undefined && closedAt <= time && closedAt >= time - CLOSED_WINDOW);
}

/** Whether a list will contain a loan once the backend has stored it; undefined when this window can't tell. */
export function listHolds(
  store: OptimisticLocalStore,
  list: Omit<LoanListArguments, "paginationOpts">,
  loan: LoanInList,
  now: number,
): boolean | undefined {
  const isIn = isInScope(store, loan, list);
  if (!isIn) return isIn;
  const view = list.viewId === undefined ? undefined : store.getQuery(api.views.get, { id: list.viewId });
  const stored = list.replaceViewFilters ? [] : (view?.filters ?? []);
  const filters = parseLoanFilters([...stored, ...list.filters]);
  // The backend refuses lists with the retired field, so there is nothing to keep right.
  if (!filters || filters.some(({ field }) => field === "status")) return undefined;
  return (
    isListedAt(loan, view ? (view.loanView ?? "all") : list.view, list.nowTimestamp ?? now) &&
    filters.every((filter) => matchesLoanFilter(loan, filter))
  );
}

const COUNTED = [
  ["all", "all"],
  ["qualified", "qualified"],
  ["in-process", "inProcess"],
  ["closed", "closed"],
] as const satisfies [LoanListView, keyof Counts][];

/** Updates the cached totals for loans that have changed or are new. */
export function updateLoanCounts(
  store: OptimisticLocalStore,
  changes: readonly { before?: LoanInList; after: LoanInList }[],
  now: number,
): void {
  for (const { args, value } of store.getAllQueries(api.loans.counts)) {
    if (!value) continue;
    const time = args.nowTimestamp ?? now;
    const counts = { ...value };
    for (const [view, key] of COUNTED) {
      const isCounted = (loan: LoanInList) =>
        Number(isListedAt(loan, view, time) && isInScope(store, loan, args) === true);
      for (const { before, after } of changes) counts[key] += isCounted(after) - (before ? isCounted(before) : 0);
      counts[key] = Math.max(0, counts[key]);
    }
    store.setQuery(api.loans.counts, args, counts);
  }
}

const LISTS = [api.loans.list, api.loans.listMine] as const;

/**
 * Calls `update` with every cached page of every loan list. It returns the page's new rows, or nothing to leave it
 * unchanged.
 */
export function updateLoanPages(
  store: OptimisticLocalStore,
  update: (rows: LoanRow[], args: LoanListArguments) => LoanRow[] | undefined,
): void {
  for (const query of LISTS) {
    for (const { args, value } of store.getAllQueries(query)) {
      const page = value && update(value.page, args);
      if (page) store.setQuery(query, args, { ...value, page: page as Page["page"] });
    }
  }
}

type KnownLater = "identifier" | "teamIdentifier" | "teamId" | "leadSource" | "assignedLoanOfficer";

/** What is known of a loan before it has a number and a page. */
export type PendingLoan = Omit<LoanRow, KnownLater | "contactSortAt" | "subjectPropertyId"> &
  Partial<Pick<LoanRow, KnownLater>> & { subjectPropertyId: string };

const isPlain = ({ view, viewId, teamIdentifier, filters }: LoanListArguments): boolean =>
  view === "all" && viewId === undefined && teamIdentifier === undefined && filters.length === 0;

/**
 * Adds a loan that is still being created to the cached lists that will contain it, at their top, and to their totals.
 * The live results then replace it with the stored loan. With `onlyPlain`, lists of a team, views and filtered lists wait
 * for those.
 */
export function showNewLoan(store: OptimisticLocalStore, loan: PendingLoan, { onlyPlain = false } = {}): void {
  updateLoanCounts(store, [{ after: loan }], loan.receivedAt);
  updateLoanPages(store, (rows, args) =>
    args.paginationOpts.cursor === null &&
    (!onlyPlain || isPlain(args)) &&
    listHolds(store, args, loan, loan.receivedAt)
      ? [loan as unknown as LoanRow, ...rows]
      : undefined,
  );
}
