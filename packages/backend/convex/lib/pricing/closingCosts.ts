import { closingEstimates, estimatedCharges, type OriginationFee } from "@velto/loan/fees/estimates";
import { loanFeeInputsKey, quotedAt } from "@velto/loan/fees/inputs-key";
import { resolveLoanFees } from "@velto/loan/fees/resolve";
import { WORKS_NOT_COUNTED } from "@velto/loan/scenarios/values";
import { housingChargesOf } from "@velto/loan/fees/tax-bills";
import {
  type ClosingCostAmounts,
  newLiens,
  projectedPayoffs,
  summarizeLoanClosingCosts,
} from "@velto/loan/fees/summarize";
import type { FeeEstimate } from "@velto/loan/fees/types";
import type { PricingInputs } from "@velto/definitions/pricing-inputs";
import { conditionsHold, loanConditionFacts } from "@velto/pricing/margin-rules/loan-condition-facts";
import { attempt, pricingFacts } from "@velto/pricing/pricing-facts";
import { dollarsToCents, percentOfCents } from "@velto/utils/money";
import type { Doc } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { keepsFees } from "../loan/loanCopies";
import { feeAt } from "./priceRules";
import { type SourceOfScenario, scenarioSource } from "./scenarioSource";

/** The costs of closing a scenario, worked out once for the closing costs page, the summary and the alerts. */
export async function closingCosts(ctx: QueryCtx, loan: Doc<"newLoans">, stored: Doc<"loanScenarios">) {
  const source = await scenarioSource(ctx, loan, stored);
  const { scenario, property, at } = source;
  const resolved = attempt(() => pricingFacts(source));
  const known = "result" in resolved ? resolved : attempt(() => pricingFacts(withoutRate(source)));
  const { facts, housing } = "result" in known ? known.result : { facts: {}, housing: undefined };
  const [originationFees, sources] = await Promise.all([
    matchingFees(ctx, source, facts, keepsFees(loan) ? (loan.feesKeptAt ?? loan.updatedAt) : undefined),
    ctx.db
      .query("loanFees")
      .withIndex("by_loanId", (q) => q.eq("loanId", loan._id))
      .collect(),
  ]);

  const terms = {
    baseLoanAmountCents: scenario.baseLoanAmountCents ?? scenario.noteAmountCents,
    noteAmountCents: scenario.noteAmountCents,
    noteRatePercent: scenario.rate?.noteRatePercent,
    discountPointsPercent: scenario.pricing?.collectedPointsPercent,
    isPurchase: scenario.purpose?.kind === "purchase",
    borrowerCount: source.borrowerCount,
    closingDate: loan.anticipatedClosingDate,
  };
  const amounts = closingEstimates(terms);
  const derived = estimatedCharges(amounts, originationFees);
  const warnings = "fault" in resolved ? [resolved.fault] : [];
  if (scenario.works) warnings.push(WORKS_NOT_COUNTED);
  if (terms.noteRatePercent === undefined) warnings.push("Choose an interest rate to calculate prepaid interest.");
  const housingCharges = housing
    ? housingChargesOf(scenario, housing, loan.housingCosts, loan, at)
    : { charges: [], warnings: [] };

  const lenderCreditAmountCents = scenario.pricing?.lenderCreditAmountCents ?? 0;
  const fees = resolveLoanFees({
    derived: [...derived, ...housingCharges.charges],
    lenderCreditAmountCents,
    now: at,
    propertyId: loan.subjectPropertyId,
    quoteInputsKey: loanFeeInputsKey(loan, scenario, property, quotedAt(sources, scenario._id, at)),
    scenarioId: scenario._id,
    sources,
  });
  const totals = summarizeLoanClosingCosts(fees, [...warnings, ...housingCharges.warnings], amountsOf(source));
  return {
    source,
    terms,
    amounts,
    originationFees,
    housingCharges: housingCharges.charges,
    working: {
      ...fees,
      ...totals,
      loanId: loan._id,
      scenarioId: scenario._id,
      lenderCreditAmountCents,
      // Pages work out edits of escrow from these before the backend answers.
      calculation: { scenario, derived, sources, warnings },
    },
  };
}

/** An FHA loan has no payment while the value of its home is missing. Everything else is known all the same. */
const withoutRate = ({ scenario, ...source }: SourceOfScenario): SourceOfScenario => ({
  ...source,
  scenario: { ...scenario, rate: scenario.rate && { ...scenario.rate, noteRatePercent: undefined } },
});

/** A field that somebody has emptied is stored as nothing: what isn't known must not make a sum. */
const entered = (cents: number | undefined): number | null => cents || null;

function amountsOf({ scenario, property, liabilities, areDebtsReported }: SourceOfScenario): ClosingCostAmounts {
  const isPurchase = scenario.purpose?.kind === "purchase";
  const price = isPurchase ? (scenario.purchasePriceAmountCents ?? property?.purchasePriceAmountCents) : undefined;
  return {
    loanAmountCents: entered(scenario.baseLoanAmountCents ?? scenario.noteAmountCents),
    purchasePriceAmountCents: scenario.purpose && !isPurchase ? 0 : entered(price),
    projectedPayoffsAmountCents: projectedPayoffs(liabilities, { ...scenario, areDebtsReported }),
    newLiensAmountCents: newLiens(liabilities),
    sellerCreditAmountCents: isPurchase ? scenario.sellerCreditAmountCents : undefined,
    otherCreditsAmountCents: scenario.otherCreditsAmountCents,
  };
}

/** The house's own fees whose conditions the loan fulfils. */
async function matchingFees(
  ctx: QueryCtx,
  { scenario, property, loanType }: SourceOfScenario,
  facts: PricingInputs,
  keptAt: number | undefined,
): Promise<OriginationFee[]> {
  const fees = await ctx.db
    .query("originationFees")
    .withIndex("by_orgId", (q) => q.eq("orgId", scenario.orgId))
    .collect();
  // As margin rules do: the terms alone can't tell a non-QM loan from a conventional one.
  const programProvider = facts.programProvider && loanType.provider;
  const loan = loanConditionFacts({ ...facts, programProvider }, property);
  const loanAmount = scenario.baseLoanAmountCents ?? scenario.noteAmountCents;
  return fees
    .flatMap((fee) => {
      const charged = feeAt(fee, keptAt);
      return charged ? [{ ...charged, _id: fee._id }] : [];
    })
    .filter(({ enabled = true, conditions = [] }) => enabled && conditionsHold(conditions, loan))
    .flatMap(({ _id, name, amount: { type, value } }) => {
      if (type === "flat") return [{ key: _id, name, amountCents: dollarsToCents(value) }];
      return loanAmount === undefined ? [] : [{ key: _id, name, amountCents: percentOfCents(loanAmount, value) }];
    });
}

export const amountOf = (charges: readonly FeeEstimate[], chargeKey: string): number | null =>
  charges.find((charge) => charge.chargeKey === chargeKey)?.amountCents ?? null;
