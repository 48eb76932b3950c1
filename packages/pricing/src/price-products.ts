import { PRICING_FIELDS, type PricingFact, type PricingInputs } from "@velto/definitions/pricing-inputs";
import { insuranceEstimateCents } from "@velto/loan/scenarios/insurance-estimate";
import type { ScenarioFacts, ScenarioSource } from "@velto/loan/scenarios/types";
import { evaluateInvestorProduct, missingFactsOf, type ProductEligibility, reasonsOf } from "./eligibility";
import type { InternalProductAssertions, InternalProductPricing, InternalProductRate } from "./internal-products";
import { INVESTOR_PRODUCTS_BY_ID, INVESTORS } from "./investor-products";
import { hasHighDti, hasHighLtv } from "./loan-alerts";
import { type LoanType, loanTypeName, loanTypeOf, sharesLoanType, termsWithProduct } from "./loan-type";
import { type MarginRule, marginOf, roundPoints } from "./margin";
import { loanConditionFacts } from "./margin-rules/loan-condition-facts";
import { attempt, factsAtRate, pricingFacts } from "./pricing-facts";
import type { InvestorProduct } from "./types";

export interface RateOffer {
  lockDays: number;
  ratePercent: number;
  costPoints: number;
}

/** What the house can sell today. */
export interface Shelf {
  /** NMLS ids of the investors that the organisation works with. */
  investors: ReadonlySet<string>;
  /** The newest offers by investor product. */
  offers: ReadonlyMap<string, readonly RateOffer[]>;
  marginRules: readonly MarginRule[];
}

export interface ShelfProduct {
  id: string;
  name: string;
  investorProductIds: readonly string[];
  assertions: InternalProductAssertions;
}

export interface Requirement {
  key: PricingFact | "pricingPeriodDays";
  label: string;
}

/** One investor product, judged at the rates that it is offered at. */
interface Judged {
  product: InvestorProduct;
  offers: readonly RateOffer[];
  /** By rate. A product whose rules ask for nothing that depends on the rate has one verdict, without a rate. */
  verdicts: { rate?: number; eligibility: ProductEligibility }[];
}

/** A product for one scenario: either it has rates, or it says what is missing, or why there are none. */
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
  factsAt?: (rate: number) => PricingInputs;
  judged: Judged[];
}

export interface PricingRequest {
  source: ScenarioSource;
  /** The loan type that the scenario has. */
  own: LoanType;
  periodDays: number;
  shelf: Shelf;
}

export function priceProduct(
  request: PricingRequest,
  product: ShelfProduct,
  factsOf: FactsOfType = factsByType(request),
): PricedProduct {
  const { periodDays, shelf } = request;
  const nothing = { product, isEligible: true, rates: [], requirements: [], reasons: [], openFacts: [], judged: [] };
  const attempted = factsOf(product.assertions);
  if ("fault" in attempted) return { ...nothing, reasons: [attempted.fault] };
  const { facts, atRate } = attempted.result;
  const judged = product.investorProductIds.flatMap((id) => {
    const investorProduct = INVESTOR_PRODUCTS_BY_ID.get(id);
    if (!investorProduct || !shelf.investors.has(INVESTORS[investorProduct.investor].nmlsId)) return [];
    return [judge(investorProduct, shelf.offers.get(id) ?? [], facts, atRate)];
  });
  const rates = cheapestRates(judged.flatMap((each) => priceOffers(request, each, periodDays)));
  return { ...nothing, inputs: facts, factsAt: atRate, judged, rates, ...standingOf(judged, rates, facts) };
}

type FactsOfType = (
  product: InternalProductAssertions,
) => { result: { facts: PricingInputs; atRate: (rate: number) => PricingInputs } } | { fault: string };

/** Products of one loan type share the loan's facts. */
function factsByType({ source, own }: PricingRequest): FactsOfType {
  const known = new Map<string, ReturnType<FactsOfType>>();
  return (product) => {
    const { provider, program } = loanTypeOf(product, own.provider);
    const key = `${provider} ${program}`;
    const facts =
      known.get(key) ??
      attempt(() => {
        const resolved = pricingFacts(sourceWithProduct(source, own, product));
        return { facts: resolved.facts, atRate: rememberedByRate(resolved) };
      });
    known.set(key, facts);
    return facts;
  };
}

/** The scenario as it would stand with the product: a borrower's ratios change with the premium that a program charges. */
function sourceWithProduct(source: ScenarioSource, own: LoanType, product: InternalProductAssertions): ScenarioSource {
  const scenario = termsWithProduct(source.scenario, own, product);
  const isNonQm = loanTypeOf(product, own.provider).provider === "nonQm";
  const mortgageInsuranceMonthlyAmountCents =
    scenario.mortgageInsuranceMonthlyAmountCents ?? insuranceEstimateCents({ ...source, scenario }, { isNonQm });
  // The saved rate has no say in what is offered.
  const rate = scenario.rate && { ...scenario.rate, noteRatePercent: undefined };
  return { ...source, scenario: { ...scenario, mortgageInsuranceMonthlyAmountCents, rate } };
}

function rememberedByRate(facts: ScenarioFacts): (rate: number) => PricingInputs {
  const known = new Map<number, PricingInputs>();
  return (rate) => {
    const inputs = known.get(rate) ?? factsAtRate(facts, rate);
    known.set(rate, inputs);
    return inputs;
  };
}

const WITHOUT_RATE = { noteRatePercent: undefined, dtiPercent: undefined, dscr: undefined };
const isRateFact = (fact: PricingFact) => Object.hasOwn(WITHOUT_RATE, fact);

function judge(
  product: InvestorProduct,
  offers: readonly RateOffer[],
  facts: PricingInputs,
  atRate: (rate: number) => PricingInputs,
): Judged {
  const eligibility = evaluateInvestorProduct(product, Object.assign({}, facts, WITHOUT_RATE));
  const waitsForRate = eligibility.status === "needsFacts" && missingFactsOf(eligibility).some(isRateFact);
  const rates = waitsForRate ? [...new Set(offers.map(({ ratePercent }) => ratePercent))] : [];
  const verdicts = rates.map((rate) => ({ rate, eligibility: evaluateInvestorProduct(product, atRate(rate)) }));
  return { product, offers, verdicts: verdicts.length > 0 ? verdicts : [{ eligibility }] };
}

const verdictAt = ({ verdicts }: Judged, rate: number) =>
  (verdicts.find((verdict) => verdict.rate === rate) ?? verdicts[0]!).eligibility;

function priceOffers({ source, shelf }: PricingRequest, judged: Judged, periodDays: number): InternalProductRate[] {
  const { product, offers, verdicts } = judged;
  const { inputs } = verdicts[0]!.eligibility;
  const { loanAmount } = inputs;
  if (loanAmount === undefined) return [];
  const facts = loanConditionFacts(inputs, source.property);
  const { hiddenPoints, adjustments } = marginOf(shelf.marginRules, { loanAmount, facts, at: source.at });
  const { nmlsId } = INVESTORS[product.investor];
  return offers
    .filter(
      ({ lockDays, ratePercent }) => lockDays === periodDays && verdictAt(judged, ratePercent).status === "eligible",
    )
    .map((offer) => {
      const baseCostPoints = roundPoints(offer.costPoints + hiddenPoints);
      const costPoints = roundPoints(adjustments.reduce((sum, each) => sum + each.costPoints, baseCostPoints));
      // Points are percents of the loan: this leaves whole cents.
      const costAmount = Math.round(costPoints * loanAmount) / 100;
      return {
        ratePercent: offer.ratePercent,
        baseCostPoints,
        adjustments,
        costPoints,
        costAmount,
        investorNmlsId: nmlsId,
      };
    });
}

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
const NO_SHEET = "This product's investors have no current rate sheet.";
const NO_RULES = "This product can't be priced here. Ask its investor for a quote.";

type Standing = Pick<PricedProduct, "isEligible" | "requirements" | "reasons" | "openFacts">;

function standingOf(judged: readonly Judged[], rates: readonly unknown[], facts: PricingInputs): Standing {
  const standing: Standing = { isEligible: true, requirements: [], reasons: [], openFacts: [] };
  if (judged.length === 0) return { ...standing, reasons: [NO_INVESTOR] };
  const gaps = judged.map((each) => gapsOf(each, facts));
  const [openFacts = []] = gaps.filter((each) => each && each.length > 0).toSorted((a, b) => a!.length - b!.length);
  if (rates.length > 0) return { ...standing, openFacts: openFacts! };
  const ready = judged.filter((_, index) => gaps[index]?.length === 0);
  if (ready.some(({ offers }) => offers.length > 0))
    return { ...standing, requirements: [{ key: "pricingPeriodDays", label: "Pricing Period" }] };
  if (openFacts.length > 0) {
    const requirements = openFacts.map((key) => ({ key, label: PRICING_FIELDS[key].label }));
    return { ...standing, openFacts, requirements };
  }
  if (ready.length > 0) return { ...standing, reasons: [NO_SHEET] };
  const refusals = judged.flatMap(({ verdicts }) => verdicts.map(({ eligibility }) => reasonsOf(eligibility)));
  const [reasons = [NO_RULES]] = refusals.filter((each) => each.length > 0).toSorted((a, b) => a.length - b.length);
  return { ...standing, isEligible: false, reasons };
}

/** The facts that an investor still needs, as few as possible; nothing when he refuses the loan at every rate. */
function gapsOf({ offers, verdicts }: Judged, facts: PricingInputs): PricingFact[] | undefined {
  const isPossible = ({ status }: ProductEligibility) => status === "eligible" || status === "needsFacts";
  return verdicts
    .filter(({ eligibility }) => isPossible(eligibility))
    .map(({ eligibility }) => {
      // Without offers there is no rate at which the ratios could be known.
      const missing = missingFactsOf(eligibility).filter((fact) => offers.length > 0 || !isRateFact(fact));
      // Rules on the structure alone let a loan without an amount pass, but it has no price.
      return facts.loanAmount === undefined ? [...new Set<PricingFact>(["loanAmount", ...missing])] : missing;
    })
    .toSorted((a, b) => a.length - b.length)[0];
}

/** The rates of one product, as the terms page reads them. */
export function marketOf({
  product,
  rates,
  openFacts,
  requirements,
  reasons,
  isEligible,
  inputs,
}: PricedProduct): InternalProductPricing {
  const hasRates = rates.length > 0;
  const isOpen = openFacts.length > 0;
  const needsPeriod = requirements.some(({ key }) => key === "pricingPeriodDays");
  return {
    productName: product.name,
    rates,
    missingFields: openFacts.map((key) => ({ key, label: PRICING_FIELDS[key].label })),
    status: hasRates ? (isOpen ? "partial" : "ready") : isOpen ? "needsInformation" : "unavailable",
    ...(inputs && { inputs }),
    ...(!isEligible && { ineligibilityReasons: reasons }),
    ...(!hasRates && !isOpen && { unavailableReasons: needsPeriod ? [NO_OFFERS] : reasons }),
  };
}

const NO_OFFERS = "No investor offers rates for this pricing period.";

export interface ProductOption {
  id: string;
  name: string;
  group: "best" | "eligible" | "ineligible";
  hasRates: boolean;
  needsSetup: boolean;
  reasons: string[];
  setupRequirements: Requirement[];
}

/** The products as a loan officer chooses among them: one recommended, if any can be, then the others that are possible. */
export function productOptions(request: PricingRequest, products: readonly ShelfProduct[]): ProductOption[] {
  const factsOf = factsByType(request);
  const priced = products.map((product) => priceProduct(request, product, factsOf));
  const best = recommended(request, priced);
  const isOwn = (each: PricedProduct) => isOfOwnType(request, each);
  const rank = (each: PricedProduct) => (each === best ? 0 : !each.isEligible ? 3 : isOwn(each) ? 1 : 2);
  return priced
    .toSorted((a, b) => rank(a) - rank(b) || a.product.name.localeCompare(b.product.name))
    .map((each) => ({
      id: each.product.id,
      name: each.product.name,
      group: each === best ? "best" : each.isEligible ? "eligible" : "ineligible",
      hasRates: each.rates.length > 0,
      needsSetup: each.requirements.length > 0,
      reasons: each === best || each.rates.length === 0 ? each.reasons : uncheckedOf(request, each),
      setupRequirements: each.requirements,
    }));
}

function isOfOwnType({ own }: PricingRequest, { product, inputs = {} }: PricedProduct): boolean {
  return sharesLoanType(loanTypeOf(product.assertions, own.provider), own, inputs);
}

/** What nobody has checked of a product that has rates. */
function uncheckedOf(request: PricingRequest, each: PricedProduct): string[] {
  const type = loanTypeOf(each.product.assertions, request.own.provider);
  const hasGuidelines = each.judged.some(({ verdicts }) => verdicts.some(({ eligibility }) => isChecked(eligibility)));
  return [
    ...(isOfOwnType(request, each)
      ? []
      : [`This changes the loan type to ${loanTypeName(type)}. Check that the borrower qualifies.`]),
    ...(hasGuidelines ? [] : ["The investors' guidelines aren't checked here. Confirm them before quoting."]),
  ];
}

/**
 * The lowest rate that costs the borrower nothing. Silence is no recommendation: the product keeps the loan's own type, an
 * investor's guidelines let the loan pass and no other one refuses it.
 */
function recommended(request: PricingRequest, priced: readonly PricedProduct[]): PricedProduct | undefined {
  const candidates = priced.flatMap((each) => {
    const rate = each.rates.find(({ costPoints }) => costPoints <= 0)?.ratePercent;
    return rate !== undefined && isOfOwnType(request, each) && isVouchedFor(each, rate) ? [{ each, rate }] : [];
  });
  return candidates.toSorted((a, b) => a.rate - b.rate)[0]?.each;
}

function isVouchedFor({ judged, factsAt }: PricedProduct, rate: number): boolean {
  const facts = factsAt?.(rate) ?? {};
  if (hasHighLtv(facts) || hasHighDti(facts)) return false;
  const verdicts = judged.map((each) => verdictAt(each, rate));
  const isRefused = verdicts.some(({ outcomes }) =>
    outcomes.some(({ source, result }) => source && result === "fails"),
  );
  return !isRefused && verdicts.some(isChecked);
}

/** Whether an investor takes the loan by his guidelines, and not only because the product's structure fits. */
const isChecked = ({ status, outcomes }: ProductEligibility) =>
  status === "eligible" && outcomes.some(({ source }) => source);
