/*
 * Divides the gross of a W-2 into yearly base pay and kinds of variable pay. Base pay is filled up
 * to its expected yearly amount, and what lies above is shared out in proportion to this year's
 * variable pay, without rounding the shares. The message shows the arithmetic, or why an excess
 * couldn't be shared out; where nothing exceeds base pay there is no message.
 */
import { roundToCent } from "@velto/utils/money";
import { VARIABLE_TYPES } from "./qualifying/income-types";
import { money } from "./format";
import { INCOME_LABELS } from "./labels";
import { message } from "./messages";
import type { HistoricalIncomeInput, IncomeAmounts, IncomeMessage } from "./types";

/** Splits the one gross figure of a W-2: base pay first, the rest by this year's mix of variable pay. */
export function allocateW2Excess(
  { totalGross, year }: Extract<HistoricalIncomeInput, { kind: "w2" }>,
  annualBase: number,
  yearToDate: IncomeAmounts,
): { amounts: IncomeAmounts; messages: IncomeMessage[] } {
  // A salary of a year, put together again from its pay periods, differs by a binary fraction.
  const excess = Math.max(0, roundToCent(totalGross - annualBase));
  const amounts: IncomeAmounts = {
    base: Math.min(totalGross, annualBase),
    overtime: 0,
    bonus: 0,
    commission: 0,
    tips: 0,
  };
  // A gross below the expected base is all base pay: $55,000 against $60,000 gives a base of
  // $55,000 and nothing else.
  if (excess === 0) return { amounts, messages: [] };

  const steps = [
    `${year} W-2 gross: ${money(totalGross)}.`,
    `Expected annual base income: ${money(annualBase)}.`,
    `Income above expected base: max(${money(totalGross)} - ${money(annualBase)}, $0.00) = ${money(excess)}.`,
  ];
  const pool = VARIABLE_TYPES.reduce((sum, key) => sum + yearToDate[key], 0);
  // Without variable pay this year the shares would be 0 / 0, so the excess is reported and left
  // out of the amounts.
  if (pool === 0) {
    const current = VARIABLE_TYPES.map((key) => `${INCOME_LABELS[key]} ${money(yearToDate[key])}`).join(" + ");
    return {
      amounts,
      messages: [
        message(
          "warning",
          `${year} W-2 gross exceeds expected base pay, but the paystub has no variable-income categories to allocate it to.`,
          [
            ...steps,
            `Current YTD variable income: ${current} = $0.00.`,
            `${money(excess)} remains unallocated because the current paystub does not identify a variable-income category.`,
          ],
        ),
      ],
    };
  }

  steps.push(`Current YTD variable income pool: ${money(pool)}.`);
  for (const key of VARIABLE_TYPES) {
    // With an excess of $10,000, and $3,000 overtime and $1,000 bonus this year, overtime gets
    // 10,000 x 3,000 / 4,000 = $7,500 and bonus $2,500.
    amounts[key] = (excess * yearToDate[key]) / pool;
    if (yearToDate[key] > 0)
      steps.push(
        `${INCOME_LABELS[key]} allocation: ${money(excess)} x (${money(yearToDate[key])} / ${money(pool)}) = ${money(amounts[key])}.`,
      );
  }
  const text = `${year} W-2 income above expected base pay was allocated using the current paystub income mix.`;
  return { amounts, messages: [message("info", text, steps)] };
}
