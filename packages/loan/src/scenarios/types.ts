import type { PricingInputs } from "@velto/definitions/pricing-inputs";
import type { PropertyClassification } from "../property/property-classification";
import type { PricingAnswers } from "./loan-program";
import type { HousingCosts, LoanHousingCosts } from "../fees/housing-costs";

/** What the calculations read of a scenario; amounts are whole cents. */
export interface ScenarioTerms {
  purpose?: { kind: string; cashOut?: "CashOut" | "NoCashOut" };
  program?: { family: "conventional" | "fha" | "va" | "usda" | "other" };
  baseLoanAmountCents?: number;
  noteAmountCents?: number;
  purchasePriceAmountCents?: number;
  /** A veteran's second loan of this kind costs more. */
  hasUsedVaBenefit?: boolean;
  /** The refinanced loan is one of VA's itself. */
  replacesVaLoan?: boolean;
  /** The cost of the works isn't known, so neither the value after them nor the cash to close can be told. */
  works?: "construction" | "renovation";
  rate?: { kind: "fixed" | "adjustable"; noteRatePercent?: number; firstRateChangeMonths?: number };
  proposedPropertyUsageType?: { value: "PrimaryResidence" | "SecondHome" | "Investment" };
  maturityTermMonths?: number;
  amortizationTermMonths?: number;
  interestOnlyTermMonths?: number;
  lienPriorityType?: string;
  escrowElection?: "all" | "taxesOnly" | "none";
  buydown?: unknown;
  prepayment?: { kind: "none" } | { kind: "stepDown"; durationMonths: number };
  qualification?: {
    activeGse?: "du" | "lpa";
    qualifyingRatePercent?: number;
    qualifyingPaymentBasis?: "note" | "fullyAmortizing";
    incomeMethod?: {
      kind: "dscr";
      denominator?: "PITIA" | "ITIA";
      acceptedMonthlyRentAmountCents?: number;
      rentAdjustmentPercent?: number;
    };
  };
  mortgageInsuranceMonthlyAmountCents?: number;
  costOverrides?: HousingCosts;
}

export interface ScenarioProperty {
  purchasePriceAmountCents?: number;
  appraisedValueAmountCents?: number;
  estimatedValueAmountCents?: number;
  classification?: PropertyClassification;
  address?: { stateCode?: string };
  countyName?: string;
  costs?: HousingCosts;
  grossMonthlyRentAmountCents?: number;
}

export interface ScenarioSource {
  scenario: ScenarioTerms;
  property?: ScenarioProperty;
  pricing?: { answers?: PricingAnswers };
  /** Facts recorded on the loan. */
  sourceFacts?: PricingInputs;
  subordinateBalanceAmountCents?: number;
  subordinateLimitAmountCents?: number;
  qualifyingCreditScore?: number;
  creditScoreModel?: PricingInputs["creditScoreModel"];
  /** Veterans with disability compensation owe no funding fee. */
  isExemptFromFundingFee?: boolean;
  anticipatedClosingDate?: string;
  /** The time of the calculation, in milliseconds. */
  at: number;
  loanHousingCosts?: LoanHousingCosts;
  monthlyIncomeAmountCents?: number;
  monthlyLiabilityAmountCents?: number;
  /** What is owed on student loans in deferment. Each type of loan counts another share of it among the debts. */
  deferredStudentDebtCents?: number;
  /** A let subject property's income before the new payment, or after it where a net rent was stated. */
  subjectRentAmountCents?: number;
  subjectCashFlowAmountCents?: number;
  /** Beside a second lien the debts hold the home's taxes and insurance already. */
  areHousingCostsInDebts?: boolean;
  /** Points that borrowers must qualify with beyond the note rate. */
  qualifyingMarginPercent?: number;
}

/** All that the ratio of debts to income rests on beside the terms. */
export type DebtBasis = Pick<
  ScenarioSource,
  | "monthlyIncomeAmountCents"
  | "monthlyLiabilityAmountCents"
  | "subjectRentAmountCents"
  | "subjectCashFlowAmountCents"
  | "areHousingCostsInDebts"
  | "qualifyingMarginPercent"
>;

/** Dollars a month. */
export interface MonthlyHousingCosts {
  monthlyTax?: number;
  monthlyInsurance: number;
  monthlyHoa: number;
  monthlyAdditionalInsurance: number;
  monthlyOther: number;
  taxIsEstimate: boolean;
  insuranceIsEstimate: boolean;
}

/** Dollars a month. */
export interface ScenarioPayment {
  principalAndInterest: number;
  mortgageInsurance: number;
  housing: number;
  piti: number;
  pitia: number;
  total: number;
}

/** A month. */
export interface DebtSums {
  incomeAmountCents: number;
  /** Beside the loan. */
  debtAmountCents: number;
  /** The home's payment below zero, or what its rent leaves. */
  homeAmountCents: number;
}

export interface ScenarioFacts {
  facts: PricingInputs;
  housing: MonthlyHousingCosts;
  /** Dollars. */
  propertyValue?: number;
  /** With the fee that it finances, in dollars. */
  noteAmount?: number;
  /** The LTV as people read it, rounded up. The one among the facts is cut off, as limits compare it. */
  shownLtvPercent?: number;
  paymentAtRate: (rate: number) => ScenarioPayment | undefined;
  debtSums: (rate: number) => DebtSums | undefined;
  calculateDtiPercent: (rate: number) => number | undefined;
  /** Only for scenarios that qualify on rent. */
  calculateDscr?: (rate: number) => number | undefined;
}
