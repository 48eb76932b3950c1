import { DOCUMENTATION_TYPES, LIEN_POSITIONS, OCCUPANCIES, RATE_TYPES } from "@velto/definitions/loan-definitions";
import { pricingFacts, vPricingInputs, vProductProgram, vProgramProvider } from "@velto/definitions/pricing-inputs";
import { type Infer, v } from "convex/values";
import { literals } from "convex-helpers/validators";

/** What an internal product accepts. A field that is left out allows everything, an empty list nothing. */
export const vInternalProductAssertions = v.object({
  documentation: v.optional(v.array(literals(...DOCUMENTATION_TYPES))),
  highBalance: v.optional(v.array(v.boolean())),
  interestOnly: v.optional(v.array(v.boolean())),
  lienPosition: v.optional(v.array(literals(...LIEN_POSITIONS))),
  occupancy: v.optional(v.array(literals(...OCCUPANCIES))),
  productProgram: v.optional(v.array(vProductProgram)),
  programProvider: v.optional(v.array(vProgramProvider)),
  rateType: v.optional(v.array(literals(...RATE_TYPES))),
  termMonths: v.optional(v.array(v.number())),
});
export type InternalProductAssertions = Infer<typeof vInternalProductAssertions>;

/** For partners; nothing reads it yet. */
export const vInternalProduct = v.object({
  assertions: vInternalProductAssertions,
  id: v.id("internalProducts"),
  name: v.string(),
});

/** The investor's payment to the company for the loan, taken out of the base price. */
const vCompensation = v.object({ label: v.string(), points: v.number() });

/** One priced rate: base price and adjustments in points, and the points required at this rate. */
export const vInternalProductRate = v.object({
  adjustments: v.array(v.object({ id: v.string(), label: v.string(), costPoints: v.number() })),
  baseCostPoints: v.number(),
  compensation: v.optional(vCompensation),
  costAmount: v.number(),
  costPoints: v.number(),
  investorNmlsId: v.string(),
  ratePercent: v.number(),
});
export type InternalProductRate = Infer<typeof vInternalProductRate>;

export const vInternalProductPricing = v.object({
  ineligibilityReasons: v.optional(v.array(v.string())),
  inputs: v.optional(vPricingInputs),
  missingFields: v.array(v.object({ key: literals(...pricingFacts), label: v.string() })),
  productName: v.optional(v.string()),
  rates: v.array(vInternalProductRate),
  selectionStatus: v.optional(literals("unselected", "current", "stale")),
  status: literals("ready", "partial", "needsInformation", "unavailable"),
  unavailableReasons: v.optional(v.array(v.string())),
});
export type InternalProductPricing = Infer<typeof vInternalProductPricing>;
