import { percentOfCents } from "@velto/utils/money";
import { INSURANCE_FREE_LTV } from "./payment";
import { catalogInputKey } from "./pricing-answers";
import type { ScenarioSource } from "./types";
import { scenarioValues } from "./values";

const SCORES = [760, 740, 720, 700, 680, 660, 640];

/**
 * A year's premium in percent of the loan: by the share of the value above which it holds, one column for each score from
 * which it does and a last one for those below. An insurer's national card since June 2018, for terms above 20 years.
 */
const CONVENTIONAL: readonly (readonly [ltvAbove: number, premiums: readonly number[]])[] = [
  [95, [0.58, 0.7, 0.87, 0.99, 1.21, 1.54, 1.65, 1.86]],
  [90, [0.38, 0.53, 0.66, 0.78, 0.96, 1.28, 1.33, 1.42]],
  [85, [0.28, 0.38, 0.46, 0.55, 0.65, 0.9, 0.91, 0.94]],
  [INSURANCE_FREE_LTV, [0.19, 0.2, 0.23, 0.25, 0.28, 0.38, 0.4, 0.44]],
];

/** The annual fee since October 2016. */
const USDA = 0.35;

/** Stands in until credit is pulled. */
export const USUAL_SCORE = 720;

function conventionalPremium(ltv: number, score = USUAL_SCORE): number | undefined {
  const [, premiums] = CONVENTIONAL.find(([above]) => ltv > above) ?? [];
  const column = SCORES.findIndex((from) => score >= from);
  return premiums?.at(column);
}

/**
 * Stands in for a premium that is due and not stated: without one there would be no payment, and no DTI, for any loan
 * above 80 %. It is never stored, so it follows the loan.
 */
export function insuranceEstimateCents(source: ScenarioSource, { isNonQm }: { isNonQm: boolean }): number | undefined {
  const { scenario, pricing, qualifyingCreditScore } = source;
  const family = scenario.program?.family;
  if (isNonQm) return 0;
  const { ltvPercent = 0 } = scenarioValues(source);
  const premium =
    family === "usda"
      ? USDA
      : family === "conventional"
        ? conventionalPremium(ltvPercent, qualifyingCreditScore)
        : undefined;
  if (premium === undefined) return undefined;
  // The lender pays it, and earns it back by a higher rate.
  if (family === "conventional" && pricing?.answers?.[catalogInputKey("lenderPaidMi")]?.value === true) return 0;
  return percentOfCents(scenario.baseLoanAmountCents ?? scenario.noteAmountCents ?? 0, premium, 12);
}
