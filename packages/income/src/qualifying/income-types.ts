import type { IncomePolicy, IncomeProgram } from "./income-policy";

export const VARIABLE_TYPES = ["overtime", "bonus", "commission", "tips"] as const;
export type VariableType = (typeof VARIABLE_TYPES)[number];
/** Dollars of each kind of variable pay. */
export type VariableAmounts = Record<VariableType, number>;

export type RatePeriod = "hourly" | "weekly" | "biweekly" | "semimonthly" | "monthly" | "annual";

export interface PriorIncomeYear {
  year: number;
  evidenceType: "w2" | "year_end_paystub" | "wvoe";
  gross: number;
  /** Pay stubs and written verifications give the split; a W-2 does not. */
  breakdown?: VariableAmounts & { base: number };
  /** Pay rate in force that year, in the draft's own period. */
  historicalHourlyRate?: number;
}

export interface EmploymentIncomeDraft {
  kind: "employment";
  /** "commission_only", "variable_hourly"; anything else is fixed pay. */
  payType: string;
  payRate: number;
  ratePeriod: RatePeriod;
  /** Of hourly pay. Full time without one. */
  weeklyHours?: number;
  payPeriodEndDate: string;
  employerStartDate: string;
  ytd: VariableAmounts & { gross: number };
  /** Most recent year first. */
  priorYears: PriorIncomeYear[];
}

/** Three shifts of twelve hours are 36: at 40 a nurse would earn a tenth too much, within what this year's pay may differ. */
export const weeklyHoursOf = ({ weeklyHours = 40 }: Pick<EmploymentIncomeDraft, "weeklyHours">): number => weeklyHours;

export interface SelfEmploymentTaxYear {
  year: number;
  months: number;
  ownershipPercent: number;
  netProfitOrOrdinaryIncome: number;
  depreciation: number;
  depletion: number;
  amortization: number;
  casualtyLoss: number;
  nonRecurringIncome: number;
  nonRecurringLoss: number;
  homeOffice: number;
  guaranteedPayments: number;
  officerCompensation: number;
  distributions: number;
  mealsAndTravel: number;
  shortTermDebt: number;
}

export type BusinessTaxForm = "schedule_c" | "form_1065" | "form_1120s" | "form_1120";

export interface SelfEmploymentIncomeDraft {
  kind: "self_employment";
  taxForm: BusinessTaxForm;
  businessStartDate: string;
  ownershipStartDate: string;
  taxYears: SelfEmploymentTaxYear[];
}

export interface QualifyingIncomeInput<Draft = EmploymentIncomeDraft | SelfEmploymentIncomeDraft> {
  applicationDate?: string;
  /** YYYY-MM-DD. */
  asOfDate: string;
  draft: Draft;
  program: IncomeProgram;
}

export interface QualifyingIncomeResult extends IncomePolicy {
  components: { type: string; amount: number }[];
  /** Dollars, to the cent. */
  monthlyAmount: number;
  rationale: string[];
  reviewReasons: string[];
  status: "draft" | "not_usable" | "needs_review" | "calculated";
}

/** A result without income: the draft is incomplete, or the rules don't cover it. */
export const withoutIncome = (
  policy: IncomePolicy,
  status: "draft" | "not_usable",
  reason: string,
): QualifyingIncomeResult => ({
  ...policy,
  components: [],
  monthlyAmount: 0,
  rationale: [],
  reviewReasons: [reason],
  status,
});
