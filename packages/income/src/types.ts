import type { VariableAmounts } from "./qualifying/income-types";

export const ALL_PROGRAMS = ["du", "lpa", "fha", "va"] as const;
export type IncomeProgram = (typeof ALL_PROGRAMS)[number];

/** Dollars of base pay and of each kind of variable pay. */
export type IncomeAmounts = VariableAmounts & { base: number };

export type HistoricalIncomeInput =
  | { kind: "w2"; totalGross: number; year: number }
  | (IncomeAmounts & { kind: "year_end_paystub" | "wvoe"; year: number });

export interface SalaryAndHourlyInput {
  _tag: "SalaryAndHourlyInput";
  kind: "salary_and_hourly";
  /** Dollars per pay period. */
  payRate: number;
  payFrequency: "weekly" | "biweekly" | "monthly";
  payPeriodEndDate: string;
  /** Needed where variable pay counts by how long the job has lasted; empty until it is entered. */
  employerStartDate?: string;
  /** Months of the year behind that date, where they aren't to be counted in average months. */
  monthsElapsed?: number;
  program?: IncomeProgram | null;
  yearToDate: IncomeAmounts;
  lastYear: HistoricalIncomeInput | null;
  twoYearsAgo: HistoricalIncomeInput | null;
}

export interface OneHundredPercentCommissionInput {
  _tag: "OneHundredPercentCommissionInput";
  /** This year's commission, already annualised. */
  yearToDate: number;
  lastYear: number;
  twoYearsAgo: number;
}

export type IncomeCalcInput =
  | SalaryAndHourlyInput
  | OneHundredPercentCommissionInput
  | { _tag?: undefined; kind?: string };

export interface IncomeMessage {
  type: "info" | "warning" | "error";
  message: string;
  programs: readonly IncomeProgram[];
  /** The arithmetic behind the message, a line each. */
  calculationSteps: string[];
}

/** Monthly dollars, to the cent. */
export interface IncomeCalcResult extends IncomeAmounts {
  messages: IncomeMessage[];
}

export interface InsufficientInputError {
  _tag: "InsufficientInputError";
  message: string;
  missingFields: string[];
}

export interface UnsupportedIncomeTypeError {
  _tag: "UnsupportedIncomeTypeError";
  message: string;
  incomeType: string;
}

type IncomeCalcError = InsufficientInputError | UnsupportedIncomeTypeError;

export type IncomeCalcOutcome =
  | { _tag: "Success"; result: IncomeCalcResult }
  | { _tag: "Failure"; error: IncomeCalcError };
