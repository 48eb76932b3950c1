import { roundToCent } from "@velto/utils/money";
import { exceeds, finiteOrZero, shortfall } from "./amounts";
import { getHistoryMonths, getMonthsElapsed, getMonthsPaid } from "./income-dates";
import { awaitedYear, documentedYears } from "./income-years";
import { resolveIncomePolicy } from "./income-policy";
import {
  type EmploymentIncomeDraft,
  type QualifyingIncomeInput,
  type QualifyingIncomeResult,
  VARIABLE_TYPES,
  withoutIncome,
} from "./income-types";
import { calculateVariableComponent, expectedAnnualBase, getPriorVariableAmounts } from "./variable-income";

interface BaseIncome {
  amount: number;
  rationale?: string;
  reviewReasons: string[];
}

export function calculateEmploymentIncome(input: QualifyingIncomeInput<EmploymentIncomeDraft>): QualifyingIncomeResult {
  const { draft, program } = input;
  const { ytd } = draft;
  const priorYears = documentedYears(draft.priorYears);
  const policy = resolveIncomePolicy(input);
  const monthsElapsed = getMonthsElapsed(draft.payPeriodEndDate);
  const historyMonths = getHistoryMonths(draft.employerStartDate, draft.payPeriodEndDate);
  if (monthsElapsed <= 0 || draft.payRate < 0 || ytd.gross < 0 || !draft.employerStartDate)
    return withoutIncome(policy, "draft", "Complete the pay, date, and year-to-date fields.");

  const ytdVariable = VARIABLE_TYPES.reduce((sum, type) => sum + finiteOrZero(ytd[type]), 0);
  // To the cent: pay that is all commission and tips must not exceed its own sum by a binary fraction.
  const ytdBase = roundToCent(ytd.gross - ytdVariable);
  if (ytdBase < 0)
    return withoutIncome(policy, "draft", "Year-to-date income categories cannot exceed year-to-date gross earnings.");

  const base = baseIncome(input, { ytdBase, monthsElapsed, historyMonths });
  const components = [{ type: "base", amount: roundToCent(Math.max(0, base.amount)) }];
  const reasons = [...base.reviewReasons];
  const rationale = base.rationale ? [base.rationale] : [];

  const priorAmounts = priorYears.map((year) => getPriorVariableAmounts(draft, year));
  for (const type of VARIABLE_TYPES) {
    const { amount, reviewReason } = calculateVariableComponent({
      current: finiteOrZero(ytd[type]),
      historyMonths,
      monthsElapsed,
      prior: priorAmounts.map((amounts) => amounts[type]),
      program,
      type,
    });
    components.push({ type, amount: roundToCent(amount) });
    if (reviewReason) reasons.push(reviewReason);
  }
  if (priorYears.some((year) => !year.breakdown))
    rationale.push(
      "Prior-year variable earnings were inferred from gross earnings above expected base and allocated from the current YTD mix.",
    );
  if (program === "va")
    reasons.push("VA income requires an underwriter to affirm stability, reliability, and continuation.");

  const monthlyAmount = roundToCent(components.reduce((sum, component) => sum + component.amount, 0));
  const reviewReasons = [...new Set(reasons)];
  const status = monthlyAmount <= 0 ? "not_usable" : reviewReasons.length > 0 ? "needs_review" : "calculated";
  return { ...policy, components, monthlyAmount, rationale, reviewReasons, status };
}

interface History {
  ytdBase: number;
  monthsElapsed: number;
  historyMonths: number;
}

function baseIncome(input: QualifyingIncomeInput<EmploymentIncomeDraft>, history: History): BaseIncome {
  switch (input.draft.payType) {
    case "commission_only":
      return { amount: 0, reviewReasons: [] };
    case "variable_hourly":
      return variableHourlyBase(input, history);
    default:
      return fixedBase(input.draft, history);
  }
}

function fixedBase(draft: EmploymentIncomeDraft, { ytdBase, monthsElapsed }: History): BaseIncome {
  const rationale = "Fixed base income uses the current documented pay rate.";
  const expected = expectedAnnualBase(draft) / 12;
  const earned = ytdBase / getMonthsPaid(draft.employerStartDate, draft.payPeriodEndDate, monthsElapsed);
  if (!exceeds(shortfall(expected, earned), 0.1)) return { amount: expected, rationale, reviewReasons: [] };
  return {
    amount: earned,
    rationale,
    reviewReasons: ["Year-to-date base earnings are more than 10% below expected base pay."],
  };
}

function variableHourlyBase(
  { draft, program }: QualifyingIncomeInput<EmploymentIncomeDraft>,
  { ytdBase, monthsElapsed, historyMonths }: History,
): BaseIncome {
  const annualBase = expectedAnnualBase(draft);
  const awaited = awaitedYear(draft.priorYears);
  const priorYears = documentedYears(draft.priorYears).filter((year) => year !== awaited);
  const priorBases = priorYears.map(({ breakdown, gross }) =>
    breakdown ? finiteOrZero(breakdown.base) : Math.min(finiteOrZero(gross), annualBase),
  );
  const priorSum = priorBases.reduce((sum, amount) => sum + amount, 0);
  const priorMonths = 12 * priorBases.length;
  const average = (ytdBase + priorSum) / (monthsElapsed + priorMonths);
  const earned = ytdBase / monthsElapsed;
  const decline = shortfall((priorBases[0] ?? 0) / 12, earned);

  const reviewReasons = awaited ? [`The earnings of ${awaited.year} are missing.`] : [];
  let amount = average;
  if (program === "fha") amount = priorMonths > 0 ? priorSum / priorMonths : 0;
  else if (program === "va") {
    amount = Math.min(average, earned);
    reviewReasons.push("Variable hourly income requires VA review.");
  } else if (decline > 0 && program === "du") {
    amount = 0;
    reviewReasons.push(
      "Variable hourly base income is declining. The current inputs do not establish that the present level has stabilized, so Fannie Mae income is excluded pending documentation.",
    );
  } else if (decline > 0) {
    amount = earned;
    if (exceeds(decline, 0.1))
      reviewReasons.push(
        "Variable hourly base income declined by more than 10%. Freddie Mac uses annualized YTD income and requires analysis of the cause and stabilization.",
      );
  }
  if (historyMonths < 12) {
    amount = 0;
    reviewReasons.push("Variable hourly income has less than 12 months of history.");
  }
  return { amount, rationale: "Variable base income uses current and prior earnings history.", reviewReasons };
}
