import { isYear } from "@velto/utils/calendar-date";
import { sameValue } from "@velto/utils/same-value";
import type {
  EmploymentIncomeDraft,
  PriorIncomeYear,
  SelfEmploymentIncomeDraft,
  SelfEmploymentTaxYear,
} from "./income-types";

// A draft keeps every year that was ever entered. Which of them count changes with the pay stubs and the calendar.

type Draft = EmploymentIncomeDraft | SelfEmploymentIncomeDraft;

const YEARS = 2;

const emptyYear = (year: number): PriorIncomeYear => ({ year, evidenceType: "w2", gross: 0 });

export const emptyTaxYear = (year: number): SelfEmploymentTaxYear => ({
  year,
  months: 0,
  ownershipPercent: 0,
  netProfitOrOrdinaryIncome: 0,
  depreciation: 0,
  depletion: 0,
  amortization: 0,
  casualtyLoss: 0,
  nonRecurringIncome: 0,
  nonRecurringLoss: 0,
  homeOffice: 0,
  guaranteedPayments: 0,
  officerCompensation: 0,
  distributions: 0,
  mealsAndTravel: 0,
  shortTermDebt: 0,
});

/** The year of a date; while that is being typed, nothing. */
function yearOf(date: string): number | undefined {
  const year = date.slice(0, 4);
  return isYear(year) ? Number(year) : undefined;
}

const before = (year: number) => Array.from({ length: YEARS }, (_, index) => year - 1 - index);
const latestFirst = (one: { year: number }, other: { year: number }) => other.year - one.year;

function employmentYears(draft: EmploymentIncomeDraft, today: string): PriorIncomeYear[] {
  const { payPeriodEndDate, employerStartDate, priorYears } = draft;
  const current = yearOf(payPeriodEndDate) ?? yearOf(today) ?? 0;
  return before(current).flatMap((year) => {
    const known = priorYears.find((each) => each.year === year);
    // A year without the job would halve the averages.
    const hasWorked = (yearOf(employerStartDate) ?? 0) <= year;
    return hasWorked || known?.gross ? [known ?? emptyYear(year)] : [];
  });
}

/** Nobody works a whole year for nothing: an empty year is still to be entered. */
const isEntered = ({ gross, breakdown }: PriorIncomeYear) =>
  gross > 0 || Object.values(breakdown ?? {}).some((amount) => amount > 0);

/**
 * The years to average over. The latest one stays even while it is empty: variable pay counts only with that year's
 * earnings.
 */
export const documentedYears = (years: readonly PriorIncomeYear[]): PriorIncomeYear[] =>
  years.filter((year, index) => index === 0 || isEntered(year));

/** The latest year before, when its earnings are still to be entered. */
export const awaitedYear = ([latest]: readonly PriorIncomeYear[]): PriorIncomeYear | undefined =>
  latest && !isEntered(latest) ? latest : undefined;

/** Until the newest return is filed, in spring or fall, the one before it counts with the one before that. */
function businessYears({ taxYears }: SelfEmploymentIncomeDraft, today: string): SelfEmploymentTaxYear[] {
  const current = yearOf(today) ?? 0;
  const filed = taxYears.filter(({ months }) => months > 0).toSorted(latestFirst);
  const isNewestFiled = filed.some(({ year }) => year === current - 1);
  const years = new Set([
    ...before(current),
    ...(isNewestFiled ? [] : before(current - 1)),
    ...filed.slice(0, YEARS).map(({ year }) => year),
  ]);
  return [...years]
    .map((year) => taxYears.find((each) => each.year === year) ?? emptyTaxYear(year))
    .toSorted(latestFirst);
}

/**
 * A draft with the years that count now, latest first: the two before that of the last pay stub, without one before
 * today (YYYY-MM-DD). Those that nobody has entered yet are empty.
 */
export function withCurrentYears<Of extends Draft>(draft: Of, today: string): Of {
  return draft.kind === "employment"
    ? { ...draft, priorYears: employmentYears(draft, today) }
    : { ...draft, taxYears: businessYears(draft, today) };
}

/** A year without entries is no change, and must not conflict with a colleague's edit. */
function joined<Year extends { year: number }>(
  known: readonly Year[],
  given: readonly Year[],
  empty: (year: number) => Year,
): Year[] {
  const isIn = (years: readonly Year[], { year }: Year) => years.some((each) => each.year === year);
  const entered = given.filter((each) => isIn(known, each) || !sameValue(each, empty(each.year)));
  return [...entered, ...known.filter((each) => !isIn(given, each))].toSorted(latestFirst);
}

/** An edited draft with the years of the earlier one that it doesn't show. */
export function keepYears<Of extends Draft>(earlier: Draft, edited: Of): Of {
  if (edited.kind === "employment")
    return earlier.kind === "employment"
      ? { ...edited, priorYears: joined(earlier.priorYears, edited.priorYears, emptyYear) }
      : edited;
  return earlier.kind === "self_employment"
    ? { ...edited, taxYears: joined(earlier.taxYears, edited.taxYears, emptyTaxYear) }
    : edited;
}
