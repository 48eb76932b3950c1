import type { FeeRequest } from "../partners/lodestar";
import { feeRequest, subjectOf } from "../lib/loan/feeQuotes";
import { keepsFees } from "../lib/loan/loanCopies";
import { changeRows } from "./migration";

/**
 * Quotes were asked for without the fee that FHA, VA and USDA loans finance on top. Where borrowers have been told them for
 * their closing they hold on, and the next change of the loan mustn't ask anew.
 */
export const keepAgreedQuotes = changeRows("loanFees", async ({ askedFor, loanId, scenarioId }, ctx) => {
  const [loan, scenario] = [loanId && (await ctx.db.get(loanId)), scenarioId && (await ctx.db.get(scenarioId))];
  if (!askedFor || !loan || !scenario || !keepsFees(loan)) return null;
  const asked = JSON.parse(askedFor) as FeeRequest;
  const request = await feeRequest(ctx, loan, scenario, await subjectOf(ctx, loan));
  if (!request || asked.loanAmountCents !== scenario.baseLoanAmountCents) return null;
  return { askedFor: JSON.stringify({ ...asked, loanAmountCents: request.loanAmountCents }) };
});
