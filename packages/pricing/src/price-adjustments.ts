import { OCCUPANCIES } from "@velto/definitions/loan-definitions";
import { type PricingFact, type PricingInputs, vRefiOrPurchase } from "@velto/definitions/pricing-inputs";
import { USUAL_SCORE } from "@velto/loan/scenarios/insurance-estimate";
import { literals } from "convex-helpers/validators";
import { type Infer, v } from "convex/values";
import type { SheetPrices } from "./shelf";

/** Kinds of loans that some lines are limited to. */
export const ADJUSTED_ALONE = ["condo", "highBalance", "secondLien"] as const;

/**
 * An investor's addition to a product's price. A line without a field, such as a purpose, holds for every value of it.
 */
export const vPriceAdjustment = v.object({
  label: v.string(),
  costPoints: v.number(),
  purpose: v.optional(vRefiOrPurchase),
  occupancy: v.optional(literals(...OCCUPANCIES)),
  units: v.optional(v.number()),
  /** Both ends belong to it. */
  scoreFrom: v.optional(v.number()),
  scoreTo: v.optional(v.number()),
  /** In percent; the upper end belongs to it. */
  ltvAbove: v.optional(v.number()),
  ltvTo: v.optional(v.number()),
  only: v.optional(literals(...ADJUSTED_ALONE)),
});
export type PriceAdjustment = Infer<typeof vPriceAdjustment>;

const IS_KIND: Record<(typeof ADJUSTED_ALONE)[number], (facts: PricingInputs) => boolean | undefined> = {
  // A house that stands alone is sold like any other, even if the project owns the ground.
  condo: ({ propertyType, detachedCondo }) => propertyType === "condo" && !detachedCondo,
  highBalance: ({ highBalance }) => highBalance,
  secondLien: ({ subordinateFinancing }) => subordinateFinancing,
};

const isOwnPurchase = ({ loanPurpose = "purchase", occupancy = "primary" }: PricingInputs) =>
  loanPurpose === "purchase" && occupancy === "primary";

/** The facts that decide whether a buyer is let off the adjustments. */
export function waiverFacts({ hasWaiver }: Pick<SheetPrices, "hasWaiver">, facts: PricingInputs): PricingFact[] {
  if (!hasWaiver || !isOwnPurchase(facts) || facts.firstTimeBuyer === false) return [];
  return (["firstTimeBuyer", "amiPercent"] as const).filter((fact) => facts[fact] === undefined);
}

/** The lines that hold for a loan. Unknown facts count as usual ones: a price without these lines would be too good. */
export function adjustmentsFor(
  { adjustments: lines, hasWaiver }: Pick<SheetPrices, "adjustments" | "hasWaiver">,
  facts: PricingInputs,
): readonly PriceAdjustment[] {
  const { loanPurpose = "purchase", occupancy = "primary", numberOfUnits = 1, ltvPercent: ltv = 0 } = facts;
  const { qualifyingCreditScore: score = USUAL_SCORE, firstTimeBuyer, amiPercent = Infinity } = facts;
  if (hasWaiver && isOwnPurchase(facts) && firstTimeBuyer && amiPercent <= 100) return [];
  return lines.filter(
    (line) =>
      (line.purpose ?? loanPurpose) === loanPurpose &&
      (line.occupancy ?? occupancy) === occupancy &&
      (line.units ?? numberOfUnits) === numberOfUnits &&
      (!line.only || IS_KIND[line.only](facts)) &&
      score >= (line.scoreFrom ?? 0) &&
      score <= (line.scoreTo ?? Infinity) &&
      ltv > (line.ltvAbove ?? -1) &&
      ltv <= (line.ltvTo ?? Infinity),
  );
}

/** Assumptions about facts on which the price depends and that are still unknown. */
export function assumptionsFor(lines: readonly PriceAdjustment[], facts: PricingInputs): string[] {
  const { qualifyingCreditScore: score, propertyType, numberOfUnits } = facts;
  const needsScore = score === undefined && lines.some(({ scoreFrom, scoreTo }) => scoreFrom ?? scoreTo);
  const needsHome = !(propertyType && numberOfUnits) && lines.some(({ only, units }) => only === "condo" || units);
  return [
    ...(needsScore ? [`Priced as for a score of ${USUAL_SCORE}.`] : []),
    ...(needsHome ? ["Priced as for a house of one unit."] : []),
  ];
}

/** Without a share of the value the lines that hold can't be found. */
export const needsLtv = (lines: readonly PriceAdjustment[], { ltvPercent }: PricingInputs): boolean =>
  ltvPercent === undefined && lines.some(({ ltvAbove, ltvTo }) => ltvAbove ?? ltvTo);

const KINDS = { condo: "condos", highBalance: "high balances", secondLien: "second mortgages" } as const;

/** Adjustments that investors usually make for such a loan, and that this product's lines lack. */
export function untoldAdjustments(lines: readonly PriceAdjustment[], facts: PricingInputs): string[] {
  const isTold = (kind: keyof typeof KINDS) => lines.some(({ only }) => only === kind);
  const kinds: string[] = ADJUSTED_ALONE.filter((kind) => IS_KIND[kind](facts) && !isTold(kind)).map(
    (kind) => KINDS[kind],
  );
  const hasUnits = (facts.numberOfUnits ?? 1) > 1;
  return hasUnits && !lines.some(({ units = 1 }) => units > 1) ? [...kinds, "2 to 4 units"] : kinds;
}
