import { roundToCent } from "@velto/utils/money";
import { exceeds, finiteOrZero, shortfall } from "./amounts";
import type { IncomeProgram } from "./income-policy";
import {
  type EmploymentIncomeDraft,
  type PriorIncomeYear,
  type RatePeriod,
  type VariableAmounts,
  VARIABLE_TYPES,
  type VariableType,
  weeklyHoursOf,
} from "./income-types";

const RATE_TO_ANNUAL_MULTIPLIER: Record<RatePeriod, number> = {
  annual: 1,
  biweekly: 26,
  hourly: 52,
  monthly: 12,
  semimonthly: 24,
  weekly: 52,
};

/** What the pay rate alone would bring in a year. */
export function expectedAnnualBase(draft: EmploymentIncomeDraft, overrideRate?: number): number {
  if (draft.payType === "commission_only") return 0;
  const rate = finiteOrZero(overrideRate ?? draft.payRate);
  const hours = draft.ratePeriod === "hourly" ? weeklyHoursOf(draft) : 1;
  return rate * hours * RATE_TO_ANNUAL_MULTIPLIER[draft.ratePeriod];
}

/** Divides a yearly pool by the mix of variable pay that this year shows so far. */
export function allocateExcessPool({ pool, ytd }: { pool: number; ytd: VariableAmounts }): VariableAmounts {
  const total = VARIABLE_TYPES.reduce((sum, type) => sum + finiteOrZero(ytd[type]), 0);
  const share = (type: VariableType) => (total > 0 && pool > 0 ? (pool * finiteOrZero(ytd[type])) / total : 0);
  return variableAmounts(share);
}

/** A W-2 gives one gross figure: what exceeds the expected base must have been variable pay. */
export function getPriorVariableAmounts(draft: EmploymentIncomeDraft, year: PriorIncomeYear): VariableAmounts {
  const { breakdown } = year;
  if (breakdown) return variableAmounts((type) => finiteOrZero(breakdown[type]));
  const pool = Math.max(
    0,
    roundToCent(finiteOrZero(year.gross) - expectedAnnualBase(draft, year.historicalHourlyRate)),
  );
  return allocateExcessPool({ pool, ytd: draft.ytd });
}

const variableAmounts = (amount: (type: VariableType) => number): VariableAmounts => ({
  overtime: amount("overtime"),
  bonus: amount("bonus"),
  commission: amount("commission"),
  tips: amount("tips"),
});

interface VariableComponentInput {
  /** Year-to-date dollars of this type. */
  current: number;
  historyMonths: number;
  monthsElapsed: number;
  /** Annual dollars of this type, most recent year first. */
  prior: number[];
  program: IncomeProgram;
  type: VariableType;
}

export function calculateVariableComponent(input: VariableComponentInput): { amount: number; reviewReason?: string } {
  const { current, historyMonths, monthsElapsed, prior, program, type } = input;
  if (current <= 0) return { amount: 0 };
  const [lastYear = 0] = prior;
  if (historyMonths < 12 || lastYear <= 0)
    return { amount: 0, reviewReason: `${type} has less than 12 months of supported history.` };

  const ytdMonthly = current / Math.max(monthsElapsed, 0.01);
  const priorMonthly = lastYear / 12;
  const decline = shortfall(priorMonthly, ytdMonthly);
  const average = (current + prior.reduce((sum, amount) => sum + amount, 0)) / (monthsElapsed + 12 * prior.length);

  switch (program) {
    case "fha":
      return { amount: Math.min(average, priorMonthly) };
    case "va":
      return {
        amount: Math.min(average, ytdMonthly),
        reviewReason:
          decline > 0
            ? `${type} is declining. VA provides no mechanical decline formula; the annualized YTD amount is preliminary and requires stability, reliability, and continuation review.`
            : `${type} requires VA stability and continuation review.`,
      };
    case "du":
      if (decline === 0) return { amount: average };
      return {
        amount: 0,
        reviewReason: `${type} is declining. The current inputs do not identify a stabilization point or post-stabilization earnings, so Fannie Mae income is excluded pending documentation.`,
      };
    case "lpa":
      if (decline === 0) return { amount: average };
      if (!exceeds(decline, 0.1)) return { amount: ytdMonthly };
      return {
        amount: ytdMonthly,
        reviewReason: `${type} declined by more than 10%. Freddie Mac uses annualized YTD income and requires analysis of the cause and stabilization.`,
      };
  }
}
