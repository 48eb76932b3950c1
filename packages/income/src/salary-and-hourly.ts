import { roundToCent } from "@velto/utils/money";
import { exceeds, shortfall } from "./qualifying/amounts";
import { getHistoryMonths, getMonthsPaid } from "./qualifying/income-dates";
import { VARIABLE_TYPES } from "./qualifying/income-types";
import { money, number } from "./format";
import { message, withoutRepeats } from "./messages";
import { monthsElapsedInYear } from "./months";
import type { IncomeAmounts, IncomeCalcResult, IncomeMessage, SalaryAndHourlyInput } from "./types";
import { calculateVariableIncome } from "./variable-income";
import { allocateW2Excess } from "./w2-allocation";

const PAY_PERIODS_PER_YEAR: Record<SalaryAndHourlyInput["payFrequency"], number> = {
  biweekly: 26,
  monthly: 12,
  weekly: 52,
};

export function calculateSalaryAndHourly(input: SalaryAndHourlyInput): IncomeCalcResult {
  const { yearToDate, program, employerStartDate: start } = input;
  const historyMonths = start === undefined ? undefined : getHistoryMonths(start, input.payPeriodEndDate);
  const monthsElapsed = input.monthsElapsed || monthsElapsedInYear(input.payPeriodEndDate);
  const annualBase = input.payRate * PAY_PERIODS_PER_YEAR[input.payFrequency];
  const base = baseIncome(input, annualBase, monthsElapsed);

  const messages = [...base.messages];
  const history: IncomeAmounts[] = [];
  for (const year of [input.lastYear, input.twoYearsAgo]) {
    if (!year) continue;
    if (year.kind !== "w2") {
      history.push(year);
      continue;
    }
    const allocated = allocateW2Excess(year, annualBase, yearToDate);
    history.push(allocated.amounts);
    messages.push(...allocated.messages);
  }

  const amounts: IncomeAmounts = { base: roundToCent(base.amount), overtime: 0, bonus: 0, commission: 0, tips: 0 };
  for (const key of VARIABLE_TYPES) {
    const current = yearToDate[key];
    const variable = calculateVariableIncome({ key, current, monthsElapsed, history, historyMonths, program });
    amounts[key] = variable.amount;
    messages.push(...variable.messages);
  }
  return { ...amounts, messages: withoutRepeats(messages) };
}

function baseIncome(
  { payRate, payFrequency, payPeriodEndDate, employerStartDate = "", yearToDate }: SalaryAndHourlyInput,
  annualBase: number,
  monthsElapsed: number,
): { amount: number; messages: IncomeMessage[] } {
  const expectedMonthly = annualBase / 12;
  const monthsPaid = getMonthsPaid(employerStartDate, payPeriodEndDate, monthsElapsed);
  const ytdMonthlyBase = yearToDate.base / monthsPaid;
  if (!exceeds(shortfall(expectedMonthly, ytdMonthlyBase), 0.1)) return { amount: expectedMonthly, messages: [] };
  const steps = [
    `Expected annual base: ${money(payRate)} x ${PAY_PERIODS_PER_YEAR[payFrequency]} ${payFrequency} pay periods = ${money(annualBase)}.`,
    `Expected monthly base: ${money(annualBase)} / 12 = ${money(expectedMonthly)}.`,
    `YTD monthly base: ${money(yearToDate.base)} / ${number(monthsPaid)} months = ${money(ytdMonthlyBase)}.`,
    `90% comparison threshold: ${money(expectedMonthly)} x 90% = ${money(expectedMonthly * 0.9)}.`,
    `Qualifying base income: ${money(ytdMonthlyBase)} per month.`,
  ];
  const text =
    "Year-to-date base earnings are more than 10% below expected base pay; the calculation uses the lower year-to-date rate.";
  return { amount: ytdMonthlyBase, messages: [message("warning", text, steps)] };
}
