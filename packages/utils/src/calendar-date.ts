import { LOCALE } from "./locale";
import { RuleError } from "./rule-error";

/** The UTC midnight of a YYYY-MM-DD date; NaN for anything else, 30 February included, which engines roll over. */
export function calendarTime(value: string): number {
  const time = /^\d{4}-\d{2}-\d{2}$/.test(value) ? Date.parse(`${value}T00:00:00Z`) : Number.NaN;
  return Number.isFinite(time) && new Date(time).toISOString().startsWith(value) ? time : Number.NaN;
}

export const isCalendarDate = (value: string): boolean => !Number.isNaN(calendarTime(value));

/** Four digits that can be the year in which a house was built or a job began. */
export const isYear = (value: string): boolean => /^[12]\d{3}$/.test(value);

const DAY = 86_400_000;

const formats = new Map<string, Intl.DateTimeFormat>();

/** Making a formatter takes a hundred times as long as using it. */
function dateFormat(timeZone: string): Intl.DateTimeFormat {
  const parts = { year: "numeric", month: "2-digit", day: "2-digit" } as const;
  const format = formats.get(timeZone) ?? new Intl.DateTimeFormat(LOCALE, { timeZone, ...parts });
  formats.set(timeZone, format);
  return format;
}

/** Calendar date (YYYY-MM-DD) of an instant, as people in the time zone write it. */
export function calendarDateAt(timestamp: number, timezone = "UTC"): string {
  if (Number.isNaN(new Date(timestamp).getTime()))
    throw new TypeError("Supply a valid timestamp for the calendar date.");
  const parts = dateFormat(timezone).formatToParts(timestamp);
  const part = (type: string) => parts.find((entry) => entry.type === type)!.value;
  return `${part("year").padStart(4, "0")}-${part("month")}-${part("day")}`;
}

export function assertCalendarDate(value: string): string {
  if (!isCalendarDate(value)) throw new RuleError("Enter a valid calendar date in YYYY-MM-DD format.");
  return value;
}

export function addCalendarDays(date: string, days: number): string {
  return new Date(Date.parse(`${date}T00:00:00Z`) + days * DAY).toISOString().slice(0, 10);
}
