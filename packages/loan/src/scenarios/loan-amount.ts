import type { ScenarioTerms } from "./types";

type Amounts = Pick<ScenarioTerms, "baseLoanAmountCents" | "noteAmountCents">;

/** Another loan amount: what is financed on top of the loan stays on top of it. */
export function loanAmountUpdate(
  { baseLoanAmountCents = 0, noteAmountCents = baseLoanAmountCents }: Amounts,
  cents: number,
): Required<Amounts> {
  return { baseLoanAmountCents: cents, noteAmountCents: cents + Math.max(0, noteAmountCents - baseLoanAmountCents) };
}
