import { percentOfCents } from "@velto/utils/money";
import { hasUsedVaBenefit, isVaRateReduction } from "./choices";
import type { ScenarioSource, ScenarioTerms } from "./types";
import { scenarioValues } from "./values";

/** In percent of the base loan, since April 2012. */
const FHA = 1.75;

/** Of the whole loan, the fee included, since October 2016. */
const USDA = 1;

/** Since April 2023. A veteran who has had such a loan before pays more where little or nothing is put down. */
const vaFull = (terms: ScenarioTerms) => (hasUsedVaBenefit(terms) ? 3.3 : 2.15);
/** By what a buyer puts down, in percent of the price. */
const VA_PURCHASE = [
  { downFrom: 10, percent: 1.25 },
  { downFrom: 5, percent: 1.5 },
];
const VA_RATE_REDUCTION = 0.5;

function vaPercent(source: ScenarioSource, baseCents: number): number {
  const { scenario, property } = source;
  if (source.isExemptFromFundingFee) return 0;
  if (scenario.purpose?.kind === "refinance") return isVaRateReduction(scenario) ? VA_RATE_REDUCTION : vaFull(scenario);
  const priceCents =
    scenario.purchasePriceAmountCents ||
    property?.purchasePriceAmountCents ||
    (scenarioValues(source).propertyValue ?? 0) * 100;
  // Without a price nobody knows of a down payment.
  const down = priceCents > 0 ? ((priceCents - baseCents) * 100) / priceCents : 0;
  return VA_PURCHASE.find(({ downFrom }) => down >= downFrom)?.percent ?? vaFull(scenario);
}

/**
 * What FHA, VA and USDA charge at closing for insuring or guaranteeing the loan. It is usually financed on top of it, and
 * worked out anew for each figure, so that it follows amount, price and purpose.
 */
export function upfrontFeeCents(source: ScenarioSource): number {
  const { baseLoanAmountCents: base = 0, program } = source.scenario;
  switch (program?.family) {
    case "fha":
      return percentOfCents(base, FHA);
    case "va":
      return percentOfCents(base, vaPercent(source, base));
    case "usda":
      return Math.round((base * USDA) / (100 - USDA));
    default:
      return 0;
  }
}
