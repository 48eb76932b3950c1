import type { PricingFact, PricingInputs } from "@velto/definitions/pricing-inputs";
import { evaluateInvestorProduct, missingFactsOf, type ProductEligibility } from "./eligibility";
import { needsLtv } from "./price-adjustments";
import type { SheetPrices } from "./shelf";
import type { InvestorProduct } from "./types";

/** One investor product, judged at the rates that it is offered at. */
export interface Judged {
  product: InvestorProduct;
  prices: SheetPrices;
  /** By rate. A product whose rules ask for nothing that depends on the rate has one verdict, without a rate. */
  verdicts: { rate?: number; eligibility: ProductEligibility }[];
}

const WITHOUT_RATE = { noteRatePercent: undefined, dtiPercent: undefined, dscr: undefined };
const isRateFact = (fact: PricingFact) => Object.hasOwn(WITHOUT_RATE, fact);

export function judge(
  product: InvestorProduct,
  prices: SheetPrices,
  facts: PricingInputs,
  atRate: (rate: number) => PricingInputs,
): Judged {
  const eligibility = evaluateInvestorProduct(product, Object.assign({}, facts, WITHOUT_RATE));
  const waitsForRate = eligibility.status === "needsFacts" && missingFactsOf(eligibility).some(isRateFact);
  const rates = waitsForRate ? [...new Set(prices.offers.map(({ ratePercent }) => ratePercent))] : [];
  const verdicts = rates.map((rate) => ({ rate, eligibility: evaluateInvestorProduct(product, atRate(rate)) }));
  return { product, prices, verdicts: verdicts.length > 0 ? verdicts : [{ eligibility }] };
}

export const verdictAt = ({ verdicts }: Judged, rate: number) =>
  (verdicts.find((verdict) => verdict.rate === rate) ?? verdicts[0]!).eligibility;

/** Whether an investor takes the loan by his guidelines, and not only because the product's structure fits. */
export const isChecked = ({ status, outcomes }: ProductEligibility) =>
  status === "eligible" && outcomes.some(({ source }) => source);

/**
 * The facts that an investor still needs, as few as possible; undefined when the investor refuses the loan at every
 * rate.
 */
export function gapsOf({ prices, verdicts }: Judged, facts: PricingInputs): PricingFact[] | undefined {
  const isPossible = ({ status }: ProductEligibility) => status === "eligible" || status === "needsFacts";
  return verdicts
    .filter(({ eligibility }) => isPossible(eligibility))
    .map(({ eligibility }) => {
      // Without offers there is no rate at which the ratios could be known.
      const missing = missingFactsOf(eligibility).filter((fact) => prices.offers.length > 0 || !isRateFact(fact));
      // Rules on the structure alone let a loan without an amount or a value pass, but it has no price.
      const needed: PricingFact[] =
        facts.loanAmount === undefined ? ["loanAmount"] : needsLtv(prices.adjustments, facts) ? ["ltvPercent"] : [];
      return [...new Set([...needed, ...missing])];
    })
    .toSorted((a, b) => a.length - b.length)[0];
}
