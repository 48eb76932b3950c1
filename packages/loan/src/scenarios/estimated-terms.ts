import { insuranceEstimateCents } from "./insurance-estimate";
import type { ScenarioSource } from "./types";
import { upfrontFeeCents } from "./upfront-fee";

/** The source with what its type of loan charges and nobody has stated: the upfront fee and the monthly premium. */
export function withEstimatedTerms<Source extends ScenarioSource>(source: Source, type: { isNonQm: boolean }): Source {
  const { scenario } = source;
  const { baseLoanAmountCents: base } = scenario;
  const noteAmountCents = scenario.noteAmountCents ?? (base === undefined ? undefined : base + upfrontFeeCents(source));
  const mortgageInsuranceMonthlyAmountCents =
    scenario.mortgageInsuranceMonthlyAmountCents ?? insuranceEstimateCents(source, type);
  return { ...source, scenario: { ...scenario, noteAmountCents, mortgageInsuranceMonthlyAmountCents } };
}
