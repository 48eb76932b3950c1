import { api } from "@velto/backend/convex/_generated/api";
import { usePaginatedQuery } from "./paginated-queries";

export const LOANS_AT_ONCE = 10;

/** Loans by borrower or number; none while nothing is typed. */
export function useLoanSearch(searchQuery: string) {
  const text = searchQuery.trim();
  return usePaginatedQuery(api.loans.search, text ? { searchQuery: text } : "skip", { initialNumItems: LOANS_AT_ONCE });
}
