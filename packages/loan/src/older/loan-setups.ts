import { vProgramProvider, vRefiOrPurchase } from "@velto/definitions/pricing-inputs";
import { v } from "convex/values";
import { Table } from "convex-helpers/server";
import { zodToConvex } from "convex-helpers/server/zod4";
import { literals } from "convex-helpers/validators";
import { vAdvancedLoanTerms } from "./advanced-loan";
import { vAmortizationType, vLienPriorityType, vRefinancePurposeType } from "../vocabulary/loan-fields";
import { answersSchema, preferencesSchema } from "../scenarios/loan-program";
import {
  vCatalogSelection,
  vCreditScoreSelection,
  vInterestRateAdjustment,
  vLoanComplianceTerms,
  vOccupancy,
  vPaymentRule,
  vProductCode,
  vRateConfig,
} from "../vocabulary/loan-terms";
import { vPpeChannel } from "./ppe";

// An absent field hasn't been recorded; it never means "no".
const text = v.optional(v.string());
const number = v.optional(v.number());
const flag = v.optional(v.boolean());

const prepaymentPenalty = v.object({
  basedOn: literals("CurrentPrincipalBalance", "ExcessPrincipal", "OriginalPrincipalBalance", "Other"),
  periods: v.array(
    v.object({ numberOfMonths: v.number(), prepaymentPercent: v.number(), type: literals("hard", "soft") }),
  ),
});
const relatedLoan = v.object({
  affordable: flag,
  heloc: flag,
  helocBalanceAmount: number,
  helocMaximumBalanceAmount: number,
  initialPrincipalAndInterestPaymentAmount: number,
  lenderName: text,
  lienPriorityType: v.optional(vLienPriorityType),
  mismoKey: text,
  noteAmount: number,
  originationFunds: v.optional(v.array(v.object({ sourceType: text, sourceTypeOtherDescription: text }))),
  paymentDeferredFirstFiveYears: flag,
});

/** An application's loan terms. Amounts are in dollars, rates in percent; an application may have several setups. */
export const LoanSetups = Table("loanSetups", {
  // Identity and core terms
  applicationId: v.id("applications"),
  orgId: v.id("organizations"),
  name: text,
  loanAmount: v.number(),
  purchasePrice: number,
  interestRate: v.number(),
  rateSetDate: text,
  termInMonths: v.number(),
  programProvider: vProgramProvider,
  refiOrPurchase: vRefiOrPurchase,
  refinanceReason: v.optional(vRefinancePurposeType),
  occupancy: v.optional(vOccupancy),
  lienPriorityType: v.optional(vLienPriorityType),
  amortizationType: v.optional(vAmortizationType),
  rateConfig: v.optional(vRateConfig),
  armFixedPeriodMonths: number,
  armAdjustmentPeriodMonths: number,
  interestRateAdjustment: v.optional(vInterestRateAdjustment),
  paymentRule: v.optional(vPaymentRule),
  productCode: v.optional(vProductCode),
  channel: v.optional(vPpeChannel),
  investorNmlsId: text,
  collectedPoints: v.number(),
  lenderCreditAmount: number,
  lockPeriodDays: number,
  qualifyingFicoScore: number,
  qualifyingRatePercent: number,
  /** Qualify on the fully amortising payment. */
  qualifyWithPrincipalAndInterest: flag,
  interestOnly: flag,
  interestOnlyMonths: number,
  negativeAmortization: flag,
  hasBalloon: flag,
  hasPrepaymentPenalty: flag,
  prepaymentPenaltyConfig: v.optional(prepaymentPenalty),
  temporaryBuydown: flag,
  escrowType: v.optional(literals("ALL", "NONE", "TAXES_ONLY")),
  mortgageInsuranceMonthlyAmount: number,
  activeGse: v.optional(literals("du", "lpa")),
  requiresManualUnderwrite: flag,
  activeFindingsId: v.optional(v.id("ausFindings")),
  applicationReceivedDate: text,

  // Pricing
  pricingState: v.optional(literals("saved", "unselected")),
  catalogSelection: v.optional(vCatalogSelection),
  creditScoreSelection: v.optional(vCreditScoreSelection),
  internalProductId: v.optional(v.id("internalProducts")),
  productSelectionId: v.optional(v.id("productSelections")),
  pricingAnswers: v.optional(zodToConvex(answersSchema)),
  pricingAnswerSignatures: v.optional(v.record(v.string(), v.string())),
  pricingPreferences: v.optional(zodToConvex(preferencesSchema)),
  advanced: v.optional(vAdvancedLoanTerms),
  complianceTerms: v.optional(vLoanComplianceTerms),

  // MISMO and URLA details
  investorProductPlanIdentifier: text,
  loanProgramIdentifiers: v.optional(v.array(v.string())),
  refinanceProgramIdentifier: text,
  loanIdentifiers: v.optional(v.array(v.object({ type: text, value: text }))),
  discountPointsTotalAmount: number,
  hmdaRateSpreadPercent: number,
  hmdaHoepaLoanStatus: flag,
  positiveRentalHistory: flag,
  cashFromBorrowerAtClosingAmount: number,
  adjustmentChangeIndexRatePercent: number,
  disclosedIndexRatePercent: number,
  armIndexRules: v.optional(v.array(v.object({ sourceType: text, sourceTypeOtherDescription: text }))),
  projectedReservesAmount: number,
  totalSubordinateFinancingAmount: number,
  belowMarketSubordinateFinancing: flag,
  constructionLoan: flag,
  renovationLoan: flag,
  energyRelatedImprovements: flag,
  energyImprovementAmount: number,
  conversionOfContractForDeed: flag,
  totalMortgagedPropertiesCount: number,
  housingExpenses: v.optional(v.array(v.object({ paymentAmount: number, timingType: text, type: text }))),
  affordableLending: v.optional(v.object({ communityLendingProductType: text, communitySecondsRepaymentType: text })),
  buydown: v.optional(
    v.object({
      durationMonths: number,
      fundsSourceTypes: v.optional(v.array(v.string())),
      increaseRatePercent: number,
      initialEffectiveInterestRatePercent: number,
    }),
  ),
  construction: v.optional(
    v.object({ closingType: text, improvementCostsAmount: number, landOriginalCostAmount: number, loanType: text }),
  ),
  governmentLoan: v.optional(
    v.object({
      fhaLenderIdentifier: text,
      fhaMiPremiumRefundAmount: number,
      fhaSponsorIdentifier: text,
      mortgageCreditCertificateAmount: number,
      refinanceType: text,
      sectionOfActType: text,
      vaBorrowerCoBorrowerMarried: flag,
      vaEntitlementAmount: number,
      vaResidualIncomeAmount: number,
    }),
  ),
  urla: v.optional(
    v.object({
      alterationsImprovementsAndRepairsAmount: number,
      applicationSignedByLoanOriginatorDate: text,
      estimatedClosingCostsAmount: number,
      miAndFundingFeeFinancedAmount: number,
      miAndFundingFeeTotalAmount: number,
      prepaidItemsEstimatedAmount: number,
      refinanceImprovementCostsAmount: number,
      refinanceIncludingDebtsToBePaidOffAmount: number,
      totalSellerCreditsAmount: number,
    }),
  ),
  relatedLoans: v.optional(v.array(relatedLoan)),
});
