import type { api } from "@velto/backend/convex/_generated/api";
import type { OptimisticLocalStore } from "convex/browser";
import type { LoanListArguments, LoanPage } from "./cached-lists";
import type { LoanRow } from "@/app/pipeline/list/row-data";

/**
 * Puts a loan that is still being made first in the cached lists that would show it, where those begin. The live results
 * bring the stored loan in its place.
 */
export function showOnTop(
  store: OptimisticLocalStore,
  query: typeof api.loans.list | typeof api.loans.listMine,
  row: PendingLoan,
  isIn: (args: LoanListArguments) => boolean,
): void {
  for (const { args, value } of store.getAllQueries(query)) {
    if (!value || args.paginationOpts.cursor !== null || !isIn(args)) continue;
    store.setQuery(query, args, { ...value, page: [row as LoanPage["page"][number], ...value.page] });
  }
}

type KnownLater = "teamId" | "leadSource" | "assignedLoanOfficer";

/** What is known of a loan before it has its number and a page. */
export type PendingLoan = Omit<
  LoanRow,
  KnownLater | "identifier" | "teamIdentifier" | "contactSortAt" | "subjectPropertyId"
> &
  Partial<Pick<LoanRow, KnownLater>> & { subjectPropertyId: string };
