import { changeRows } from "./migration";

/** Pages stored the loan amount as the note amount too: nobody had said that no upfront fee is financed. */
export const forgetEmptyFees = changeRows("loanScenarios", ({ baseLoanAmountCents, noteAmountCents }) =>
  noteAmountCents !== undefined && noteAmountCents === baseLoanAmountCents ? { noteAmountCents: undefined } : null,
);
