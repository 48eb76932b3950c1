import { type LoanRoute, parseLoanKey, storedLoanNumber } from "@velto/loan/loan-key";

/** The loan that a key in an address names. */
export function loanRoute(loanKey: string): LoanRoute {
  const route = parseLoanKey(loanKey);
  if (!route) throw new Error("Invalid loan key");
  return { teamIdentifier: route.teamIdentifier, loanNumber: storedLoanNumber(route.loanNumber) };
}

/** The same text for each way of writing a loan's number; nothing for a key that isn't one. */
export function normalizeLoanKey(loanKey: string | undefined): string | undefined {
  const route = loanKey === undefined ? null : parseLoanKey(loanKey);
  return route ? `${route.teamIdentifier}-${storedLoanNumber(route.loanNumber)}` : undefined;
}
