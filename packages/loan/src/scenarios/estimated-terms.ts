import { insuranceEstimateCents } from "./insurance-estimate";
import type { ScenarioSource, ScenarioTerms } from "./types";
import { upfrontFeeCents } from "./upfront-fee";

/**
 * The agencies add two points where an adjustable rate first changes within five years, when the payment may have risen by
 * as much.
 */
const isRaised = ({ program, rate }: ScenarioTerms) =>
  program?.family === "conventional" && rate?.kind === "adjustable" && (rate.firstRateChangeMonths ?? Infinity) <= 60;

/**
 * The source with estimates for whatever its type of loan needs and nobody has stated: the upfront fee, the monthly
 * premium, and the rate at which the borrowers must qualify.
 */
export function withEstimatedTerms<Source extends ScenarioSource>(source: Source, type: { isNonQm: boolean }): Source {
  const { scenario } = source;
  const { baseLoanAmountCents: base } = scenario;
  const noteAmountCents = scenario.noteAmountCents ?? (base === undefined ? undefined : base + upfrontFeeCents(source));
  const mortgageInsuranceMonthlyAmountCents =
    scenario.mortgageInsuranceMonthlyAmountCents ?? insuranceEstimateCents(source, type);
  return {
    ...source,
    qualifyingMarginPercent: !type.isNonQm && isRaised(scenario) ? 2 : 0,
    scenario: { ...scenario, noteAmountCents, mortgageInsuranceMonthlyAmountCents },
  };
}
