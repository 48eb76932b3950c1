import { literals } from "convex-helpers/validators";
import { defineTable } from "convex/server";
import { type GenericValidator, v } from "convex/values";
import { vCreditScoreModel } from "@velto/loan/vocabulary/loan-terms";
import { vLienPriorityType } from "@velto/loan/vocabulary/loan-fields";
import { vInternalProductRate } from "@velto/pricing/internal-products";
import { vFeeFact } from "./loanFees";
import { vLoanPurpose, vPricingAnswers } from "./loans";
import { vCostEntry } from "./property";
import { vCents, vLoanId, vOrgId } from "./shared";

export const LOAN_FAMILIES = ["conventional", "fha", "va", "usda", "other"] as const;

const vRate = v.object({
  kind: literals("fixed", "adjustable"),
  noteRatePercent: v.optional(v.number()),
  firstRateChangeMonths: v.optional(v.number()),
  amortization: v.optional(v.object({ value: v.string() })),
});

const vUsage = v.object({ value: literals("PrimaryResidence", "SecondHome", "Investment") });

const vStepDown = v.object({
  kind: v.literal("stepDown"),
  durationMonths: v.number(),
  principalBalanceBasis: literals("current", "excess", "original", "other"),
  steps: v.array(
    v.object({
      throughMonth: v.number(),
      penaltyPercent: v.number(),
      penaltyType: v.optional(literals("hard", "soft")),
    }),
  ),
});

export const qualificationFields = {
  activeGse: v.optional(literals("du", "lpa")),
  qualifyingRatePercent: v.optional(v.number()),
  qualifyingPaymentBasis: v.optional(literals("note", "fullyAmortizing")),
  incomeMethod: v.optional(
    v.object({
      kind: v.literal("dscr"),
      denominator: literals("PITIA", "ITIA"),
      acceptedMonthlyRentAmountCents: v.optional(vCents),
      rentAdjustmentPercent: v.optional(v.number()),
    }),
  ),
  creditScore: v.optional(v.object({ kind: v.literal("manual"), value: v.number(), reason: v.string() })),
};

const vCreditModelSelection = v.object({
  model: vCreditScoreModel,
  source: literals("manual", "automatic"),
  score: v.number(),
  reportIds: v.array(v.id("creditRequests")),
  selectedAt: v.number(),
  pricingCompared: v.boolean(),
});

export const scenarioFields = {
  orgId: vOrgId,
  loanId: vLoanId,
  name: v.optional(v.string()),
  purpose: v.optional(vLoanPurpose),
  program: v.optional(v.object({ family: literals(...LOAN_FAMILIES) })),
  baseLoanAmountCents: v.optional(vCents),
  noteAmountCents: v.optional(vCents),
  /** The upfront fee of the earlier loan type, in case the loan gets that type again. */
  setAsideFee: v.optional(v.object({ provider: v.string(), amountCents: vCents })),
  purchasePriceAmountCents: v.optional(vCents),
  /** Part of the purchase contract, as the price is. */
  sellerCreditAmountCents: v.optional(vCents),
  otherCreditsAmountCents: v.optional(vCents),
  mortgageInsuranceMonthlyAmountCents: v.optional(vCents),
  hasUsedVaBenefit: v.optional(v.boolean()),
  /** The refinanced loan is one of VA's itself. */
  replacesVaLoan: v.optional(v.boolean()),
  /** Works that the loan pays for beside the home, according to its loan file. */
  works: v.optional(literals("construction", "renovation")),
  rate: v.optional(vRate),
  proposedPropertyUsageType: v.optional(vUsage),
  maturityTermMonths: v.optional(v.number()),
  amortizationTermMonths: v.optional(v.number()),
  /** The loan's own term, while its product doesn't allow it. */
  setAsideTermMonths: v.optional(v.number()),
  interestOnlyTermMonths: v.optional(v.number()),
  lienPriorityType: v.optional(vLienPriorityType),
  escrowElection: v.optional(literals("all", "taxesOnly", "none")),
  buydown: v.optional(v.any()),
  prepayment: v.optional(
    v.union(v.object({ kind: v.literal("none"), retainedStepDown: v.optional(v.any()) }), vStepDown),
  ),
  qualification: v.optional(
    v.object({ ...qualificationFields, creditModelSelection: v.optional(vCreditModelSelection) }),
  ),
  costOverrides: v.optional(v.record(v.string(), vCostEntry)),
  pricing: v.optional(
    v.object({
      collectedPointsPercent: v.optional(v.number()),
      lenderCreditAmountCents: v.optional(vCents),
      pricingPeriodDays: v.optional(v.number()),
      /** The latest offer for the chosen rate, and the loan's facts at that time. */
      offer: v.optional(vInternalProductRate),
      offeredFor: v.optional(v.string()),
      /** A member's own points stay; others follow the offer. */
      arePointsTyped: v.optional(v.boolean()),
    }),
  ),
  pricingAnswers: v.optional(vPricingAnswers),
  internalProductId: v.optional(v.id("internalProducts")),
  updatedAt: v.number(),
};

/** What members may change of a scenario. Records replace the stored ones whole; null removes a choice. */
export const vScenarioUpdate = v.object({
  ...v
    .object(scenarioFields)
    .pick(
      "baseLoanAmountCents",
      "noteAmountCents",
      "purchasePriceAmountCents",
      "sellerCreditAmountCents",
      "otherCreditsAmountCents",
      "hasUsedVaBenefit",
      "replacesVaLoan",
      "interestOnlyTermMonths",
      "maturityTermMonths",
      "amortizationTermMonths",
      "lienPriorityType",
      "rate",
    ).fields,
  internalProductId: v.optional(v.string()),
  proposedPropertyUsageType: v.optional(v.union(vUsage, v.null())),
  purpose: v.optional(v.union(vLoanPurpose, v.null())),
  qualification: v.optional(
    v.object({
      ...qualificationFields,
      // The backend stores on which score or reports the choice rests.
      creditModelSelection: v.optional(
        v.object({
          ...vCreditModelSelection.partial().fields,
          ...vCreditModelSelection.pick("model", "source").fields,
        }),
      ),
    }),
  ),
  prepayment: v.optional(
    v.union(v.object({ kind: v.literal("none"), retainedStepDown: v.optional(vStepDown) }), vStepDown),
  ),
} satisfies { [Field in keyof typeof scenarioFields]?: GenericValidator });

export const termsTables = {
  loanScenarios: defineTable(scenarioFields)
    .index("by_loanId", ["loanId"])
    .index("by_internalProductId_family_incomeMethod", [
      "internalProductId",
      "program.family",
      "qualification.incomeMethod.kind",
    ]),

  /** The quote that a scenario waits for. */
  feeQuestions: defineTable({
    scenarioId: v.id("loanScenarios"),
    askedFor: v.string(),
    /** A question that is older has lost its job, as in a copy of the data that was brought back. */
    until: v.number(),
    isFailed: v.optional(v.boolean()),
  }).index("by_scenarioId", ["scenarioId"]),
  loanFees: defineTable({
    orgId: vOrgId,
    loanId: vLoanId,
    scenarioId: v.optional(v.id("loanScenarios")),
    propertyId: v.optional(v.id("loanProperties")),
    chargeKey: v.string(),
    amountCents: vCents,
    fact: vFeeFact,
    recordedAt: v.number(),
    /** For a quote: the amounts and the place for which the service was asked. */
    askedFor: v.optional(v.string()),
  }).index("by_loanId", ["loanId"]),
};
