import type { api } from "@velto/backend/convex/_generated/api";
import { activeLoanFilters, type LoanFilter, parseLoanFilters } from "@velto/loan/views/filters";
import type { FunctionArgs, FunctionReturnType } from "convex/server";

export type SavedLoanView = FunctionReturnType<typeof api.views.listAvailable>[number];
export type NewLoanView = FunctionArgs<typeof api.views.create>;

/** A view's own filters, then those of the address, each once. */
export function getEffectiveLoanViewFilters(
  view: Pick<SavedLoanView, "filters"> | undefined,
  additional: readonly LoanFilter[],
): LoanFilter[] {
  const stored = (view && parseLoanFilters(view.filters)) ?? [];
  const distinct = new Map<string, LoanFilter>();
  for (const filter of activeLoanFilters([...stored, ...additional])) {
    const key = JSON.stringify([filter.field, filter.operator, filter.values]);
    if (!distinct.has(key)) distinct.set(key, filter);
  }
  return [...distinct.values()];
}
