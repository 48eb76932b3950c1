import { GOVERNMENT } from "@velto/loan/fees/estimates";
import { v } from "convex/values";
import { fail } from "./lib/errors";
import { memberMutation, memberQuery, type MemberQueryCtx } from "./lib/functions";
import { missingQuote, renewFeeQuotes } from "./lib/loan/feeQuotes";
import { loanByKey } from "./lib/loan/loanAccess";
import { amountOf, closingCosts } from "./lib/pricing/closingCosts";
import { ownRow } from "./lib/rows";

async function costsOf(ctx: MemberQueryCtx, loanKey: string, scenarioId?: string) {
  const loan = await loanByKey(ctx, loanKey);
  const id = scenarioId ?? loan.activeScenarioId;
  if (!id) return null;
  const scenario = await ownRow(ctx, "loanScenarios", id);
  if (scenario.loanId !== loan._id) fail("Choose one of the loan's scenarios.");
  return closingCosts(ctx, loan, scenario);
}

/** Every charge of a scenario as it stands now, and what the borrower brings to the closing. */
export const working = memberQuery({
  right: "staff",
  args: { loanKey: v.string(), scenarioId: v.optional(v.string()) },
  handler: async (ctx, { loanKey, scenarioId }) => (await costsOf(ctx, loanKey, scenarioId))?.working ?? null,
});

/** The estimates of the active scenario, line by line. */
export const derived = memberQuery({
  right: "staff",
  args: { loanKey: v.string() },
  handler: async (ctx, { loanKey }) => {
    const costs = await costsOf(ctx, loanKey);
    if (!costs) return null;
    const loan = await loanByKey(ctx, loanKey);
    const scenario = await ctx.db.get(costs.working.scenarioId);
    const { terms, amounts, originationFees, housingCharges, working } = costs;
    const charged = (chargeKey: string) =>
      working.charges.find((charge) => charge.chargeKey === chargeKey)?.grossAmountCents ?? null;
    return {
      /** Title fees and taxes are estimates until the service has quoted them. */
      missingQuote: scenario ? await missingQuote(ctx, loan, scenario) : undefined,
      discountPointsPercent: terms.discountPointsPercent ?? null,
      isPurchase: terms.isPurchase,
      originationFees,
      discountPointsAmountCents: amounts.discountPoints,
      appraisalFeeAmountCents: amounts.appraisalFee,
      creditReportFeeAmountCents: amounts.creditReportFee,
      floodCertificateFeeAmountCents: amounts.floodCertificateFee,
      mersRegistrationFeeAmountCents: amounts.mersRegistrationFee,
      taxServiceFeeAmountCents: amounts.taxServiceFee,
      titleDocumentPrepFeeAmountCents: amounts.titleDocumentPrepFee,
      lendersTitleInsuranceAmountCents: charged("lendersTitleInsurance"),
      titleSearchAmountCents: charged("titleSearch"),
      governmentFees: working.charges
        .filter(({ charge }) => charge.section === GOVERNMENT)
        .map(({ chargeKey, charge, grossAmountCents }) => ({
          key: chargeKey,
          name: charge.name,
          amountCents: grossAmountCents,
        })),
      prepaidInterestAmountCents: amounts.prepaidInterest,
      prepaidInsuranceAmountCents: amountOf(housingCharges, "prepaid:homeownersInsurance"),
      insuranceEscrowAmountCents: amountOf(housingCharges, "escrow:homeownersInsurance"),
      taxEscrowAmountCents: amountOf(housingCharges, "escrow:propertyTax"),
      // Both depend on the months in which the bills fall due, and the loan file knows those.
      prepaidTaxAmountCents: amountOf(housingCharges, "prepaid:propertyTax"),
      aggregateAdjustmentAmountCents: amountOf(housingCharges, "escrow:aggregateAdjustment"),
    };
  },
});

/** A member looks at the costs: now a quote is worth its price, for a lead too. */
export const askForQuote = memberMutation({
  right: "staff",
  args: { loanKey: v.string() },
  handler: async (ctx, { loanKey }) => renewFeeQuotes(ctx, await loanByKey(ctx, loanKey), { isOpened: true }),
});
