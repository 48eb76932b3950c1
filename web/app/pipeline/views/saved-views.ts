import type { api } from "@velto/backend/convex/_generated/api";
import { activeLoanFilters, type LoanFilter, parseLoanFilters } from "@velto/loan/views/filters";
import type { FunctionArgs, FunctionReturnType } from "convex/server";

export type SavedLoanView = FunctionReturnType<typeof api.views.listAvailable>[number];
export type NewLoanView = FunctionArgs<typeof api.views.create>;

/** Views that were saved before they had a scope belong to their team, or else to the organisation. */
export function getLoanViewScope({ scope, teamId }: Pick<SavedLoanView, "scope" | "teamId">) {
  return scope ?? (teamId ? "team" : "organization");
}

/** Whose loans a view without a team covers. */
export function getLoanScope(view: Pick<SavedLoanView, "scope" | "teamId" | "loanScope">): "assigned" | "organization" {
  return view.loanScope ?? (getLoanViewScope(view) === "personal" ? "assigned" : "organization");
}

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
