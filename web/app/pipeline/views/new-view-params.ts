import { LOAN_LIST_VIEWS } from "@velto/loan/views/views";
import { createSerializer, parseAsString, parseAsStringLiteral } from "nuqs";
import { createSearchParamsCache } from "@/lib/navigation/search-params";
import type { LoanListScope } from "@/app/pipeline/list/scope";
import { myLoansSearchParams } from "@/app/pipeline/list/search-params";

/** What the page of a new view keeps in its address. */
export const newLoanViewSearchParams = {
  ...myLoansSearchParams,
  /** "personal", "workspace", or "team:" and the team's identifier. */
  saveTo: parseAsString.withDefault("personal"),
  source: parseAsStringLiteral(LOAN_LIST_VIEWS).withDefault("all"),
};
export const newLoanViewSearchParamsCache = createSearchParamsCache(newLoanViewSearchParams);
export const serializeNewLoanView = createSerializer(newLoanViewSearchParams);

const TEAM = "team:";

/** Whose loans a view at this destination shows; without a scope the member's own. */
export function loanPreviewScope(saveTo: string): LoanListScope {
  if (saveTo === "workspace") return { workspace: true };
  return saveTo.startsWith(TEAM) && saveTo.length > TEAM.length ? { teamIdentifier: saveTo.slice(TEAM.length) } : {};
}
