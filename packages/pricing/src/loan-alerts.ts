import type { PricingInputs } from "@velto/definitions/pricing-inputs";
import { debtRatio } from "./investor-ratio";

type Provider = NonNullable<PricingInputs["programProvider"]>;

/** Shares of the value and of the income, in percent, above which a loan is worth a second look. */
const USUAL_LTV: { [Name in Provider]?: number } = { conventional: 97, fha: 96.5, va: 100, usda: 100 };
export const usualDti = ({ programProvider }: PricingInputs): number => (programProvider === "fha" ? 56.99 : 50);

export const usualLtv = ({ programProvider }: PricingInputs): number | undefined =>
  programProvider && USUAL_LTV[programProvider];

export function hasHighLtv(facts: PricingInputs): boolean {
  const { ltvPercent = 0 } = facts;
  // A loan of exactly that share must not come out a hair above it.
  return Number(ltvPercent.toFixed(8)) > (usualLtv(facts) ?? Infinity);
}

export const hasHighDti = (facts: PricingInputs): boolean =>
  debtRatio(facts.dtiPercent ?? 0, facts.aus) > usualDti(facts);
