import { centsToDollars, dollarsToCents } from "@velto/utils/money";
import { isCalendarDate } from "@velto/utils/calendar-date";

// What a loan file holds, as the tables hold it. Files come from any system: a code outside the lists, an invalid
// amount and a date that doesn't exist are left out, and never keep the rest of the file from being stored.

export function known<Code extends string>(codes: readonly Code[], value: string | undefined): Code | undefined {
  return codes.find((code) => code === value);
}

/** Larger than any loan, and far below the largest number of cents that stays exact. */
const LARGEST_AMOUNT = 1e12;

export function cents(dollars: number | undefined): number | undefined {
  return dollars !== undefined && dollars >= 0 && dollars <= LARGEST_AMOUNT ? dollarsToCents(dollars) : undefined;
}

/** Of an income, which may be a loss. */
export function signedCents(dollars: number | undefined): number | undefined {
  const size = cents(dollars && Math.abs(dollars));
  return size && dollars! < 0 ? -size : size;
}

export const usd = (dollars: number | undefined): number | undefined => centsToDollars(cents(dollars));

/** Some systems print 0.00 for a field that nobody filled in. What can't be free or worthless counts as unknown then. */
export const worth = (dollars: number | undefined): number | undefined => cents(dollars) || undefined;

export const usdWorth = (dollars: number | undefined): number | undefined => centsToDollars(worth(dollars));

/** When a job, a tenancy or an ownership began or ended. Many systems know the month alone. */
export const month = (text: string | undefined) => date(text && /^\d{4}-\d\d$/.test(text) ? `${text}-01` : text);

export const date = (text: string | undefined) => (text && isCalendarDate(text) ? text : undefined);

/** Months of a term, an age or a number of children. */
export function count(value: number | undefined, largest: number): number | undefined {
  return value !== undefined && Number.isInteger(value) && value >= 0 && value <= largest ? value : undefined;
}
