import { PRICING_FIELDS, type PricingFact, type PricingInputs } from "@velto/definitions/pricing-inputs";
import { dollarsToCents, percentOfCents } from "@velto/utils/money";
import { compensationFor } from "./agreed-compensation";
import { dependsOnLimits, olderLimitsNote, reasonsOf } from "./eligibility";
import type { InternalProductPricing, InternalProductRate } from "./internal-products";
import { INVESTOR_PRODUCTS_BY_ID, INVESTORS } from "./investor-products";
import { gapsOf, judge, type Judged, verdictAt } from "./judge";
import { factsByType, type FactsOfType, type LoanFacts } from "./loan-facts";
import { roundPoints } from "./margin";
import { adjustmentsFor, needsLtv, waiverFacts } from "./price-adjustments";
import type { PricingRequest, Requirement, ShelfProduct } from "./shelf";

/**
 * A product for one scenario: either its rates, or the facts that are missing for them, or the reason why there are
 * none.
 */
export interface PricedProduct {
  product: ShelfProduct;
  isEligible: boolean;
  rates: InternalProductRate[];
  /** What has to be entered before there are rates. */
  requirements: Requirement[];
  reasons: string[];
  /** Facts without which some of its investors can't be judged, though others have rates. */
  openFacts: PricingFact[];
  inputs?: PricingInputs;
  noteAmount?: number | undefined;
  factsAt?: (rate: number) => PricingInputs;
  paymentAt?: LoanFacts["paymentAt"];
  judged: Judged[];
}

export function priceProduct(
  request: PricingRequest,
  product: ShelfProduct,
  factsOf: FactsOfType = factsByType(request),
): PricedProduct {
  const { shelf } = request;
  const nothing = { product, isEligible: true, rates: [], requirements: [], reasons: [], openFacts: [], judged: [] };
  const attempted = factsOf(product.assertions, product.id === request.chosenId);
  if ("fault" in attempted) return { ...nothing, reasons: [attempted.fault] };
  const { facts, noteAmount, atRate, paymentAt, marginFor } = attempted.result;
  const judged = product.investorProductIds.flatMap((id) => {
    const investorProduct = INVESTOR_PRODUCTS_BY_ID.get(id);
    if (!investorProduct || !shelf.investors.has(INVESTORS[investorProduct.investor].nmlsId)) return [];
    return [judge(investorProduct, shelf.prices.get(id) ?? NO_PRICES, facts, atRate)];
  });
  const rates = cheapestRates(judged.flatMap((each) => priceOffers(request, each, marginFor)));
  return {
    ...nothing,
    inputs: facts,
    noteAmount,
    factsAt: atRate,
    paymentAt,
    judged,
    rates,
    ...standingOf(judged, rates, facts),
  };
}

function priceOffers(
  { source, shelf, periodDays, teamIdentifier }: PricingRequest,
  judged: Judged,
  marginFor: LoanFacts["marginFor"],
): InternalProductRate[] {
  const { product, prices, verdicts } = judged;
  const { inputs } = verdicts[0]!.eligibility;
  const { loanAmount, programProvider } = inputs;
  if (loanAmount === undefined || needsLtv(prices.adjustments, inputs)) return [];
  const loanCents = dollarsToCents(loanAmount);
  const { hiddenPoints, adjustments: margin } = marginFor(programProvider);
  const charged = adjustmentsFor(prices, inputs).map(({ label, costPoints }, index) => ({
    id: `${product.id} ${index}`,
    label,
    costPoints,
  }));
  const adjustments = [...charged, ...margin];
  const { nmlsId } = INVESTORS[product.investor];
  const loan = { ...inputs, investorNmlsId: nmlsId, teamIdentifier, at: source.at };
  const compensation = compensationFor(shelf.agreements, loan);
  // Wholesale sheets are priced before the broker's share: it comes out of the price.
  const addedPoints = hiddenPoints + (compensation?.points ?? 0);
  return prices.offers
    .filter(
      ({ lockDays, ratePercent }) => lockDays === periodDays && verdictAt(judged, ratePercent).status === "eligible",
    )
    .map((offer) => {
      const baseCostPoints = roundPoints(offer.costPoints + addedPoints);
      const costPoints = roundPoints(adjustments.reduce((sum, each) => sum + each.costPoints, baseCostPoints));
      // Points are percents of the loan.
      const costAmount = percentOfCents(loanCents, costPoints) / 100;
      return {
        ratePercent: offer.ratePercent,
        baseCostPoints,
        adjustments,
        costPoints,
        costAmount,
        investorNmlsId: nmlsId,
        ...(compensation && { compensation }),
      };
    });
}

const NO_PRICES = { offers: [], adjustments: [], isBare: false, effectiveAt: 0 };

/** Each rate once, at its lowest cost. */
function cheapestRates(offers: readonly InternalProductRate[]): InternalProductRate[] {
  const cheapest = new Map<number, InternalProductRate>();
  for (const offer of offers) {
    const known = cheapest.get(offer.ratePercent);
    if (!known || offer.costPoints < known.costPoints) cheapest.set(offer.ratePercent, offer);
  }
  return [...cheapest.values()].toSorted((a, b) => a.ratePercent - b.ratePercent);
}

const NO_INVESTOR = "None of this product's investors is enabled. Enable one in the organization's settings.";
const NO_SHEET = "This product's investors have no rate sheet. Refresh one in the organization's settings.";
const NO_RULES = "This product can't be priced here. Ask its investor for a quote.";

type Standing = Pick<PricedProduct, "isEligible" | "requirements" | "reasons" | "openFacts">;

function standingOf(judged: readonly Judged[], rates: readonly unknown[], facts: PricingInputs): Standing {
  const standing: Standing = { isEligible: true, requirements: [], reasons: [], openFacts: [] };
  if (judged.length === 0) return { ...standing, reasons: [NO_INVESTOR] };
  const gaps = judged.map((each) => gapsOf(each, facts));
  const [openFacts = []] = gaps.filter((each) => each && each.length > 0).toSorted((a, b) => a!.length - b!.length);
  if (rates.length > 0) return { ...standing, openFacts: openFacts! };
  const ready = judged.filter((_, index) => gaps[index]?.length === 0);
  if (ready.some(({ prices }) => prices.offers.length > 0))
    return { ...standing, requirements: [{ key: "pricingPeriodDays", label: "Pricing Period" }] };
  if (openFacts.length > 0) {
    const requirements = openFacts.map((key) => requirementOf(key, facts));
    return { ...standing, openFacts, requirements };
  }
  if (ready.length > 0) return { ...standing, reasons: [NO_SHEET] };
  const refusals = judged.flatMap(({ verdicts }) => verdicts.map(({ eligibility }) => reasonsOf(eligibility)));
  const [reasons = [NO_RULES]] = refusals.filter((each) => each.length > 0).toSorted((a, b) => a.length - b.length);
  return { ...standing, isEligible: false, reasons };
}

function requirementOf<Key extends PricingFact>(key: Key, facts: PricingInputs = {}): { key: Key; label: string } {
  const { label } = PRICING_FIELDS[key];
  // A county that is filled in and still asked for isn't in the table of limits, such as a former or misspelt name.
  return { key, label: key === "county" && facts.county ? `${label} (choose it from the list)` : label };
}

/** Whether the loan was measured by limits of an earlier year. */
export function olderLimitsOf({ judged, inputs = {} }: PricedProduct): string[] {
  const note = judged.some(({ product }) => dependsOnLimits(product)) && olderLimitsNote(inputs);
  return note ? [note] : [];
}

/** The rates of one product, as the terms page reads them. */
export function marketOf(priced: PricedProduct): InternalProductPricing {
  const { product, rates, openFacts, requirements, reasons, isEligible, inputs, judged } = priced;
  const hasRates = rates.length > 0;
  const isOpen = openFacts.length > 0;
  const needsPeriod = requirements.some(({ key }) => key === "pricingPeriodDays");
  const open = new Set([
    ...openFacts,
    ...(hasRates ? judged.flatMap(({ prices }) => waiverFacts(prices, inputs ?? {})) : []),
  ]);
  return {
    productName: product.name,
    rates,
    missingFields: [...open].map((key) => requirementOf(key, inputs)),
    status: hasRates ? (isOpen ? "partial" : "ready") : isOpen ? "needsInformation" : "unavailable",
    ...(inputs && { inputs }),
    ...(!isEligible && { ineligibilityReasons: [...reasons, ...olderLimitsOf(priced)] }),
    ...(!hasRates && !isOpen && { unavailableReasons: needsPeriod ? [NO_OFFERS] : reasons }),
  };
}

const NO_OFFERS = "No investor offers rates for this pricing period.";
