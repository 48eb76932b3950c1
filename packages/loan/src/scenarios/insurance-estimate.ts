import type { ScenarioSource } from "./types";
import { scenarioValues } from "./values";
import { INSURANCE_FREE_LTV } from "./payment";

/** A year's premium in percent of the loan. */
const ESTIMATED_PREMIUM = { conventional: 0.55, usda: 0.35 };

/**
 * Where a premium is due that nobody has stated, an estimate stands in: without one there is no payment, and no DTI, for
 * anybody who puts less than a fifth down. It is never stored, so it follows the loan amount.
 */
export function insuranceEstimateCents(
  source: Pick<ScenarioSource, "scenario" | "property" | "at">,
  { isNonQm }: { isNonQm: boolean },
): number | undefined {
  const { scenario } = source;
  const family = scenario.program?.family;
  if (isNonQm) return 0;
  if (family !== "usda" && family !== "conventional") return undefined;
  const { ltvPercent = 0 } = scenarioValues(source);
  if (family === "conventional" && ltvPercent <= INSURANCE_FREE_LTV) return undefined;
  const amount = scenario.baseLoanAmountCents ?? scenario.noteAmountCents ?? 0;
  return Math.round((amount * ESTIMATED_PREMIUM[family]) / 1200);
}
