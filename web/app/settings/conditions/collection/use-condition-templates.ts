import { api } from "@velto/backend/convex/_generated/api";
import { useEffect } from "react";
import { usePaginatedQuery } from "@/lib/data/paginated-queries";

export const FIRST_TEMPLATES = 20;

/**
 * Loads all of the company's templates: with only some of them, the library couldn't show which entries have been
 * added.
 */
export function useConditionTemplates() {
  const { results, status, loadMore } = usePaginatedQuery(
    api.conditionTemplates.list,
    {},
    { initialNumItems: FIRST_TEMPLATES },
  );
  useEffect(() => {
    if (status === "CanLoadMore") loadMore(100);
  });
  return { templates: results, isLoading: status !== "Exhausted" };
}
