/*
 * Works out how much of one kind of variable pay, such as overtime or bonus, may count per month.
 * calculateVariableIncome turns away pay without enough of a past, then averages it over the
 * months on record and hands the figures to decliningIncome or steadyIncome, depending on whether
 * this year's pace has fallen below last year's. Those two choose the amount by loan program. The
 * steps grow along the way and go out with each message, so a changed formula needs the same
 * change in its text.
 */
import { roundToCent } from "@velto/utils/money";
import { exceeds, shortfall } from "./qualifying/amounts";
import type { VariableType } from "./qualifying/income-types";
import { money, number, percent } from "./format";
import { INCOME_LABELS } from "./labels";
import { message } from "./messages";
import type { IncomeAmounts, IncomeMessage, IncomeProgram } from "./types";

interface VariableIncomeInput {
  key: VariableType;
  current: number;
  monthsElapsed: number;
  /** The last calendar years, most recent first. */
  history: IncomeAmounts[];
  /** For how long the job has paid; missing where that doesn't matter. */
  historyMonths?: number | undefined;
  program?: IncomeProgram | null;
}

export function calculateVariableIncome(input: VariableIncomeInput): { amount: number; messages: IncomeMessage[] } {
  // A missing historyMonths counts as 12, just enough to pass the check of the job's length below.
  const { key, current, monthsElapsed, history, historyMonths = 12, program } = input;
  if (current === 0) return { amount: 0, messages: [] };
  const label = INCOME_LABELS[key];
  const name = label.toLowerCase();
  const ytdMonthly = current / monthsElapsed;
  const lastYear = history[0]?.[key] ?? 0;
  const lastYearMonthly = lastYear / 12;
  const steps = [
    `Current YTD ${name}: ${money(current)} / ${number(monthsElapsed)} months = ${money(ytdMonthly)} per month.`,
    `Last-year ${name}: ${money(lastYear)} / 12 months = ${money(lastYearMonthly)} per month.`,
  ];
  if (historyMonths < 12) {
    steps.push(`Qualifying ${name}: $0.00 until the job has lasted 12 months.`);
    const text = `${label} cannot be used because the job has lasted less than 12 months.`;
    return { amount: 0, messages: [message("error", text, steps)] };
  }
  // A last year that isn't in the history reads as zero above and ends here too. Past this point
  // lastYearMonthly isn't zero, and the percentage of a decline can be divided by it.
  if (lastYear === 0) {
    steps.push(`Qualifying ${name}: $0.00 because last-year support is required.`);
    const text = `${label} cannot be used because last-year support is missing.`;
    return { amount: 0, messages: [message("error", text, steps)] };
  }

  const totalMonths = monthsElapsed + 12 * history.length;
  // Each year in the history adds 12 months, even one that paid nothing of this kind. With $6,000
  // in 6 months, $12,000 last year and $24,000 before that, it is $42,000 / 30 = $1,400.
  const average = (current + history.reduce((sum, year) => sum + year[key], 0)) / totalMonths;
  const past = history.map((year) => money(year[key])).join(" + ");
  steps.push(
    `Historical average: (${money(current)} + ${past}) / ${number(totalMonths)} months = ${money(average)} per month.`,
  );

  const decline = shortfall(lastYearMonthly, ytdMonthly);
  const outcome =
    decline > 0
      ? decliningIncome({ label, name, ytdMonthly, lastYearMonthly, average, decline, steps }, program)
      : steadyIncome({ label, ytdMonthly, lastYearMonthly, average, steps }, program);
  // Rounded only here, so that the branches compare unrounded figures.
  return { ...outcome, amount: roundToCent(outcome.amount) };
}

interface Trend {
  label: string;
  ytdMonthly: number;
  lastYearMonthly: number;
  average: number;
  steps: string[];
}

/**
 * An older, better year can lift the average above today's pace even without a decline. With
 * $1,000 a month both now and last year but $1,400 on average, FHA and VA count $1,000; the
 * others, and no program at all, count $1,400.
 */
function steadyIncome({ label, ytdMonthly, lastYearMonthly, average, steps }: Trend, program?: IncomeProgram | null) {
  if (program === "fha") return { amount: Math.min(average, lastYearMonthly), messages: [] };
  if (program !== "va") return { amount: average, messages: [] };
  const amount = Math.min(average, ytdMonthly);
  const text = `${label} requires stability, reliability, and continuance review for VA.`;
  const last = `Pre-review qualifying amount: ${money(amount)} per month.`;
  return { amount, messages: [message("warning", text, [...steps, last], ["va"])] };
}

function decliningIncome(
  { label, name, ytdMonthly, lastYearMonthly, average, decline, steps }: Trend & { name: string; decline: number },
  program?: IncomeProgram | null,
) {
  const declineStep = `Decline: (${money(lastYearMonthly)} - ${money(ytdMonthly)}) / ${money(lastYearMonthly)} = ${percent(decline)}.`;
  // Copies the steps shared so far and puts the branch's own lines last. Without a program, the
  // choice of programs is left to `message`.
  const outcome = (amount: number, type: IncomeMessage["type"], text: string, ...last: string[]) => ({
    amount,
    messages: [message(type, `${label} ${text}`, [...steps, ...last], program ? [program] : undefined)],
  });
  switch (program) {
    case "du":
      return outcome(
        0,
        "error",
        "is declining. The current inputs do not identify a stabilization point or post-stabilization earnings, so DU excludes it pending documentation.",
        declineStep,
        `Qualifying ${name}: $0.00 until stabilization and post-stabilization earnings are documented.`,
      );
    case "lpa": {
      const last = `Qualifying ${name}: ${money(ytdMonthly)} per month from annualized YTD earnings.`;
      // The 10% only decides the wording and severity of the message; either way the amount is
      // this year's monthly pace. A fall from $1,000 to $850 is 15% and gives the warning.
      return exceeds(decline, 0.1)
        ? outcome(
            ytdMonthly,
            "warning",
            "declined by more than 10%. LPA uses annualized YTD income and requires analysis of the cause and stabilization.",
            declineStep,
            last,
          )
        : outcome(
            ytdMonthly,
            "info",
            "is declining; LPA uses the annualized YTD amount and excludes the higher prior level.",
            declineStep,
            last,
          );
    }
    case "fha": {
      // Either figure can be the lower one. $3,000 in 6 months after $12,000 last year averages
      // $833.33, which counts; an older year of $24,000 lifts the average to $1,300, and last
      // year's $1,000 counts instead.
      const amount = Math.min(average, lastYearMonthly);
      return outcome(
        amount,
        "info",
        "uses FHA's lesser of the full-history average or the previous-year average; there is no wage-income decline threshold.",
        `Qualifying ${name}: min(${money(average)}, ${money(lastYearMonthly)}) = ${money(amount)} per month.`,
      );
    }
    case "va": {
      // Earnings may have been lower still before last year.
      const amount = Math.min(average, ytdMonthly);
      const source = amount < ytdMonthly ? "the historical average" : "annualized YTD earnings";
      return outcome(
        amount,
        "warning",
        "is declining. VA provides no mechanical decline formula; the annualized YTD amount is preliminary and requires stability, reliability, and continuance review.",
        `Pre-review qualifying ${name}: ${money(amount)} per month from ${source}.`,
      );
    }
    default: {
      const amount = Math.min(average, ytdMonthly);
      return outcome(
        amount,
        "warning",
        "is declining. Select a loan program to apply its calculation and review requirements.",
        `Preliminary qualifying ${name}: min(${money(average)}, ${money(ytdMonthly)}) = ${money(amount)} per month.`,
      );
    }
  }
}
