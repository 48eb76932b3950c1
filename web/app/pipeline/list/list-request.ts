import type { LoanTableDisplay } from "@velto/loan/views/display";
import type { LoanFilter } from "@velto/loan/views/filters";
import type { LoanListView } from "@velto/loan/views/views";
import type { LoanListArguments } from "@/lib/records/loan-lists";
import { type LoanListScope, scopeArguments } from "./scope";

/** Loans that a list shows at a time, and adds at its end. */
const LOANS_PER_PAGE = 40;

interface ListOptions {
  view: LoanListView;
  filters: LoanFilter[];
  display?: LoanTableDisplay | null;
  nowTimestamp?: number;
  scope: LoanListScope;
}

/** One request for one list, however it was described: what the route starts is what the screen then reads. */
export function loanListRequest({ view, filters, display, nowTimestamp, scope }: ListOptions) {
  return {
    view,
    filters,
    ...(display && { display }),
    ...(nowTimestamp !== undefined && { nowTimestamp }),
    ...scopeArguments(scope),
  } satisfies Omit<LoanListArguments, "paginationOpts">;
}

/** The same list's first page, for a route to start. */
export const firstLoanPage = <Request extends object>(request: Request) => ({
  ...request,
  paginationOpts: { cursor: null, numItems: LOANS_PER_PAGE },
});
