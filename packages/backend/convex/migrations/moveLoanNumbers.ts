import type { Id } from "../_generated/dataModel";
import { skipLoanNumbers } from "../lib/loan/loanNumbers";
import { changeRows } from "./migration";

/** Each new loan changed the row of its team, and with it every open window of the company. */
export const moveLoanNumbers = changeRows("teams", async ({ _id, nextLoanNumber }, ctx) => {
  if (typeof nextLoanNumber !== "number") return null;
  await skipLoanNumbers(ctx, _id as Id<"teams">, nextLoanNumber);
  return { nextLoanNumber: undefined };
});
