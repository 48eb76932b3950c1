import { api } from "@velto/backend/convex/_generated/api";
import { belongsToLoanView, CLOSED_WINDOW, type LoanInView, type LoanListView } from "@velto/loan/views/views";
import type { OptimisticLocalStore } from "convex/browser";
import type { FunctionArgs, FunctionReturnType } from "convex/server";
import type { LoanRow } from "@/app/pipeline/list/row-data";

export type LoanListArguments = FunctionArgs<typeof api.loans.list>;
export type LoanPage = FunctionReturnType<typeof api.loans.list>;
type Counts = FunctionReturnType<typeof api.loans.counts>;
type CountsArguments = FunctionArgs<typeof api.loans.counts>;

/** Whether a loan is in a list that is read at this time. */
export function isListedAt(loan: LoanInView, view: LoanListView, time: number): boolean {
  if (!belongsToLoanView(loan, view)) return false;
  const { closedAt } = loan;
  return view !== "closed" || (closedAt !== undefined && closedAt <= time && closedAt >= time - CLOSED_WINDOW);
}

const COUNTED = [
  ["all", "all"],
  ["qualified", "qualified"],
  ["in-process", "inProcess"],
  ["closed", "closed"],
] as const satisfies [LoanListView, keyof Counts][];

/**
 * Moves the cached totals. `difference` says by how much one loan changes the total of one kind, for the scope and
 * time of one read.
 */
export function updateCachedCounts(
  store: OptimisticLocalStore,
  difference: (view: LoanListView, args: CountsArguments) => number,
): void {
  for (const { args, value } of store.getAllQueries(api.loans.counts)) {
    if (!value) continue;
    const counts = { ...value };
    for (const [view, key] of COUNTED) counts[key] = Math.max(0, value[key] + difference(view, args));
    store.setQuery(api.loans.counts, args, counts);
  }
}

/** Goes through every cached page of every loan list. `update` gives a page's new rows, or nothing to leave it. */
export function updateCachedPages(
  store: OptimisticLocalStore,
  update: (rows: LoanRow[], args: Omit<LoanListArguments, "paginationOpts">) => LoanRow[] | undefined,
): void {
  for (const query of [api.loans.list, api.loans.listMine]) {
    for (const { args, value } of store.getAllQueries(query)) {
      const page = value && update(value.page, args);
      if (page) store.setQuery(query, args, { ...value, page: page as LoanPage["page"] });
    }
  }
}
