import type { ScenarioTerms } from "./types";

type Terms = Pick<ScenarioTerms, "maturityTermMonths" | "amortizationTermMonths">;

/** Another term: a loan that its payments pay off goes on doing so. Only balloon loans have two terms. */
export function loanTermUpdate({ maturityTermMonths, amortizationTermMonths }: Terms, months: number): Terms {
  const isBalloon = maturityTermMonths !== undefined && amortizationTermMonths !== maturityTermMonths;
  return { maturityTermMonths: months, amortizationTermMonths: isBalloon ? amortizationTermMonths : months };
}

/**
 * A product that doesn't allow the loan's term gives it the longest one that it does. A later product that allows the
 * former term gives it back.
 */
export function productTermUpdate(
  terms: Terms & { setAsideTermMonths?: number },
  allowed: readonly number[] = [],
): Terms & { setAsideTermMonths: number | undefined } {
  const term = terms.maturityTermMonths ?? terms.amortizationTermMonths;
  const own = terms.setAsideTermMonths ?? term;
  const isAllowed = own === undefined || allowed.length === 0 || allowed.includes(own);
  const months = isAllowed ? own : Math.max(...allowed);
  return {
    ...(months !== undefined && months !== term && loanTermUpdate(terms, months)),
    setAsideTermMonths: isAllowed ? undefined : own,
  };
}
