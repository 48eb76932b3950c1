import { VARIABLE_TYPES } from "./qualifying/income-types";
import { monthsElapsedInYear } from "./months";
import type { HistoricalIncomeInput, OneHundredPercentCommissionInput, SalaryAndHourlyInput } from "./types";

const INCOME_KEYS = ["base", ...VARIABLE_TYPES] as const;

const isAmount = (value: number) => Number.isFinite(value) && value >= 0;

/** Paths of the fields that must be filled in before income can be calculated. */
export function getSalaryAndHourlyMissingFields(input: SalaryAndHourlyInput): string[] {
  const { payRate, payPeriodEndDate, employerStartDate, yearToDate } = input;
  const missing: string[] = [];
  if (!Number.isFinite(payRate) || payRate <= 0) missing.push("payRate");
  if (monthsElapsedInYear(payPeriodEndDate) === 0) missing.push("payPeriodEndDate");
  if (employerStartDate === "") missing.push("employerStartDate");
  for (const key of INCOME_KEYS) if (!isAmount(yearToDate[key])) missing.push(`yearToDate.${key}`);
  if (INCOME_KEYS.every((key) => yearToDate[key] === 0)) missing.push("yearToDate");
  return [...missing, ...missingOfYear("lastYear", input.lastYear), ...missingOfYear("twoYearsAgo", input.twoYearsAgo)];
}

function missingOfYear(path: string, year: HistoricalIncomeInput | null): string[] {
  if (!year) return [];
  if (year.kind === "w2") return isAmount(year.totalGross) ? [] : [`${path}.totalGross`];
  return INCOME_KEYS.filter((key) => !isAmount(year[key])).map((key) => `${path}.${key}`);
}

export function getCommissionMissingFields(input: OneHundredPercentCommissionInput): string[] {
  const fields = ["yearToDate", "lastYear", "twoYearsAgo"] as const;
  const missing: string[] = fields.filter((field) => !isAmount(input[field]));
  return fields.every((field) => input[field] === 0) ? [...missing, "incomeHistory"] : missing;
}
