import { roundToCent } from "@velto/utils/money";
import { money } from "./format";
import { message, withoutRepeats } from "./messages";
import type { IncomeCalcResult, OneHundredPercentCommissionInput } from "./types";

export function calculateOneHundredPercentCommission(input: OneHundredPercentCommissionInput): IncomeCalcResult {
  const { yearToDate, lastYear, twoYearsAgo } = input;
  const average = (yearToDate + lastYear + twoYearsAgo) / 3 / 12;
  const current = yearToDate / 12;
  const declining = yearToDate < lastYear;
  const qualifying = declining ? Math.min(average, current) : average;
  const steps = [
    `Three-period average: (${money(yearToDate)} + ${money(lastYear)} + ${money(twoYearsAgo)}) / 3 / 12 = ${money(average)} per month.`,
    `Annualized YTD rate: ${money(yearToDate)} / 12 = ${money(current)} per month.`,
  ];
  const messages = [
    message(
      "info",
      "Commission-only income uses a three-period average. Year-to-date income must be annualized before calling the calculator.",
      steps,
    ),
    message(
      "warning",
      "Commission-only income requires stability, reliability, and continuance review for VA.",
      [...steps, `Pre-review qualifying commission: ${money(qualifying)} per month.`],
      ["va"],
    ),
  ];
  if (declining)
    messages.push(
      message(
        "warning",
        "Commission-only income is declining; the calculation uses the lower annualized year-to-date rate.",
        [
          ...steps,
          `Qualifying commission: min(${money(average)}, ${money(current)}) = ${money(qualifying)} per month.`,
        ],
      ),
    );
  return {
    base: 0,
    overtime: 0,
    bonus: 0,
    commission: roundToCent(qualifying),
    tips: 0,
    messages: withoutRepeats(messages),
  };
}
