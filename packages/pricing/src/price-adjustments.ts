import { OCCUPANCIES } from "@velto/definitions/loan-definitions";
import { type PricingInputs, vRefiOrPurchase } from "@velto/definitions/pricing-inputs";
import { USUAL_SCORE } from "@velto/loan/scenarios/insurance-estimate";
import { literals } from "convex-helpers/validators";
import { type Infer, v } from "convex/values";

/** What an investor adds to a product's price for some loans. What a line doesn't name holds for all. */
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
});
export type PriceAdjustment = Infer<typeof vPriceAdjustment>;

/** Those that hold for a loan. What isn't known of it yet counts as usual: a price without them would be too good. */
export function adjustmentsFor(
  lines: readonly PriceAdjustment[],
  { loanPurpose = "purchase", occupancy = "primary", numberOfUnits = 1, ...facts }: PricingInputs,
): readonly PriceAdjustment[] {
  const { qualifyingCreditScore: score = USUAL_SCORE, ltvPercent: ltv } = facts;
  return lines.filter(
    (line) =>
      (line.purpose ?? loanPurpose) === loanPurpose &&
      (line.occupancy ?? occupancy) === occupancy &&
      (line.units ?? numberOfUnits) === numberOfUnits &&
      score >= (line.scoreFrom ?? 0) &&
      score <= (line.scoreTo ?? Infinity) &&
      (line.ltvAbove === undefined || (ltv !== undefined && ltv > line.ltvAbove)) &&
      (line.ltvTo === undefined || (ltv !== undefined && ltv <= line.ltvTo)),
  );
}
