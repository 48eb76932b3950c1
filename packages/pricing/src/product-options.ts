import { LOCALE } from "@velto/utils/locale";
import { wholeDollarText } from "@velto/utils/money";
import { openFhaLimit } from "./eligibility";
import { INVESTORS } from "./investor-products";
import { isChecked, verdictAt } from "./judge";
import { hasHighDti, hasHighLtv, hasLowScore } from "./loan-alerts";
import { factsByType } from "./loan-facts";
import { familyOf, keepsTerm, type LoanType, loanTypeName, loanTypeOf, sharesLoanType } from "./loan-type";
import { olderLimitsOf, type PricedProduct, priceProduct } from "./price-products";
import { assumptionsFor, untoldAdjustments } from "./price-adjustments";
import { isLate } from "./publication";
import type { PricingRequest, Requirement, ShelfProduct } from "./shelf";

export interface ProductOption {
  id: string;
  name: string;
  group: "best" | "eligible" | "ineligible";
  hasRates: boolean;
  needsSetup: boolean;
  reasons: string[];
  setupRequirements: Requirement[];
  /** The terms that it allows; without any, all. */
  termMonths?: readonly number[] | undefined;
  /** The type of loan that it is sold as. */
  family?: ReturnType<typeof familyOf>;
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
      reasons: [
        ...(each === best || each.rates.length === 0 ? each.reasons : uncheckedOf(request, each)),
        ...assumedOf(each),
        ...lateSheetsOf(request, each),
        ...fhaLimitOf(each),
        ...olderLimitsOf(each),
      ],
      setupRequirements: each.requirements,
      termMonths: each.product.assertions.termMonths,
      family: familyOf(loanTypeOf(each.product.assertions, request.own.provider).provider),
    }));
}

function isOfOwnType({ own }: PricingRequest, { product, inputs = {} }: PricedProduct): boolean {
  return sharesLoanType(loanTypeOf(product.assertions, own.provider), own, inputs);
}

/** Assumptions behind the product's prices, and adjustments that they leave out. */
function assumedOf({ rates, judged, inputs = {} }: PricedProduct): string[] {
  if (rates.length === 0) return [];
  const assumed = judged.flatMap(({ prices }) => assumptionsFor(prices.adjustments, inputs));
  const untold = judged.flatMap(({ prices: { isBare, adjustments } }) => [
    ...(isBare ? ["score, LTV & occupancy"] : []),
    ...(isBare || adjustments.length > 0 ? untoldAdjustments(adjustments, inputs) : []),
  ]);
  return [...new Set([...assumed, ...untold.map((kind) => `The investor's adjustments for ${kind} aren't included.`)])];
}

const day = new Intl.DateTimeFormat(LOCALE, { month: "short", day: "numeric", timeZone: "UTC" });

/** While an investor's service is away, its last prices stay in use, and may be the lowest because of that. */
function lateSheetsOf({ source }: PricingRequest, { rates, judged }: PricedProduct): string[] {
  const notes = judged.flatMap(({ product, prices: { offers, effectiveAt } }) => {
    const { name, nmlsId } = INVESTORS[product.investor];
    const isOffered = rates.some(({ investorNmlsId }) => investorNmlsId === nmlsId);
    if (!isOffered || offers.length === 0 || !isLate(effectiveAt, source.at)) return [];
    return [`The prices of ${name} are from ${day.format(effectiveAt)}. Confirm them before quoting.`];
  });
  return [...new Set(notes)];
}

function fhaLimitOf({ rates, inputs = {} }: PricedProduct): string[] {
  const limit = rates.length > 0 ? openFhaLimit(inputs) : undefined;
  if (limit === undefined) return [];
  return [`FHA's limit in this county may be as low as ${wholeDollarText(limit)}. Confirm it before quoting.`];
}

/** Doubts about a product that has rates, since its guidelines weren't fully checked. */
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
 * The lowest rate that costs the borrower nothing. The recommended product keeps the loan's own type and term, an
 * investor's guidelines let the loan pass and no other investor refuses it.
 */
function recommended(request: PricingRequest, priced: readonly PricedProduct[]): PricedProduct | undefined {
  const candidates = priced.flatMap((each) => {
    const rate = each.rates.find(({ costPoints }) => costPoints <= 0)?.ratePercent;
    const isAskedFor = isOfOwnType(request, each) && keepsTerm(request.source.scenario, each.product.assertions);
    const type = loanTypeOf(each.product.assertions, request.own.provider);
    return rate !== undefined && isAskedFor && isVouchedFor(each, type, rate) ? [{ each, rate }] : [];
  });
  return candidates.toSorted((a, b) => a.rate - b.rate)[0]?.each;
}

function isVouchedFor({ judged, noteAmount, factsAt }: PricedProduct, type: LoanType, rate: number): boolean {
  const facts = factsAt?.(rate) ?? {};
  if (hasHighLtv(facts, type, noteAmount) || hasHighDti(facts) || hasLowScore(facts, type)) return false;
  if (openFhaLimit(facts) !== undefined) return false;
  const verdicts = judged.map((each) => verdictAt(each, rate));
  const isRefused = verdicts.some(({ outcomes }) =>
    outcomes.some(({ source, result }) => source && result === "fails"),
  );
  return !isRefused && verdicts.some(isChecked);
}
