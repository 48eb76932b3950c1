import { api } from "@velto/backend/convex/_generated/api";
import { useEffect } from "react";
import { usePaginatedQuery } from "@/lib/data/paginated-queries";

export const FIRST_TEMPLATES = 20;

/** All templates of the organisation: which library entries are taken can't be told by some of them. */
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
