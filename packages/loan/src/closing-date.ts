import { isCalendarDate } from "@velto/utils/calendar-date";

const DAY = 86_400_000;

/** Calendar date (YYYY-MM-DD) of an instant, as people in the time zone write it. */
export function calendarDateAt(timestamp: number, timezone = "UTC"): string {
  if (Number.isNaN(new Date(timestamp).getTime()))
    throw new TypeError("Supply a valid timestamp for the calendar date.");
  const parts = new Intl.DateTimeFormat("en-US", {
    timeZone: timezone,
    year: "numeric",
    month: "2-digit",
    day: "2-digit",
  }).formatToParts(timestamp);
  const part = (type: string) => parts.find((entry) => entry.type === type)!.value;
  return `${part("year").padStart(4, "0")}-${part("month")}-${part("day")}`;
}

export function assertCalendarDate(value: string): string {
  if (!isCalendarDate(value)) throw new RangeError("Enter a valid calendar date in YYYY-MM-DD format.");
  return value;
}

export function addCalendarDays(date: string, days: number): string {
  return new Date(Date.parse(`${date}T00:00:00Z`) + days * DAY).toISOString().slice(0, 10);
}

/** Loans without a closing date are expected to close 45 days from today, in the loan's own time zone. */
export function resolveAnticipatedClosingDate(
  loan: { anticipatedClosingDate?: string; timezone?: string },
  at: number = Date.now(),
): string {
  if (loan.anticipatedClosingDate) return assertCalendarDate(loan.anticipatedClosingDate);
  return addCalendarDays(calendarDateAt(at, loan.timezone), 45);
}
