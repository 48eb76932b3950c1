import type { ScenarioTerms } from "./types";

type Terms = Pick<ScenarioTerms, "maturityTermMonths" | "amortizationTermMonths">;

/** Another term: a loan that its payments pay off goes on doing so. Only balloon loans have two terms. */
export function loanTermUpdate({ maturityTermMonths, amortizationTermMonths }: Terms, months: number): Terms {
  const isBalloon = maturityTermMonths !== undefined && amortizationTermMonths !== maturityTermMonths;
  return { maturityTermMonths: months, amortizationTermMonths: isBalloon ? amortizationTermMonths : months };
}
