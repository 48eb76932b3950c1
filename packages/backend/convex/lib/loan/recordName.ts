import { formatLoanKey } from "@velto/loan/loan-key";
import type { Doc } from "../../_generated/dataModel";

/** How members know a loan, or a record of it, wherever they are: "LAK-029, Ada Thornquist". */
export const recordName = (loan: Doc<"newLoans">, name = loan.borrowerName): string =>
  [formatLoanKey(loan), name].filter(Boolean).join(", ");
