import { api } from "@velto/backend/convex/_generated/api";
import { type LoanRoute, storedLoanNumber } from "@velto/loan/loan-key";
import type { OptimisticLocalStore } from "convex/browser";

/** One text for each loan: 007 and 7 are one number. */
export const routeKey = ({ teamIdentifier, loanNumber }: LoanRoute): string =>
  `${teamIdentifier}:${storedLoanNumber(loanNumber)}`;

/** The loan that a cached list belongs to. */
export const cachedLoan = (store: OptimisticLocalStore, route: LoanRoute) =>
  store.getAllQueries(api.loans.get).find(({ args }) => routeKey(args) === routeKey(route))?.value;
