import { addCalendarDays, assertCalendarDate, calendarDateAt } from "@velto/utils/calendar-date";

/** Loans without a closing date are expected to close 45 days from today, in the loan's own time zone. */
export function resolveAnticipatedClosingDate(
  loan: { anticipatedClosingDate?: string; timezone?: string },
  at: number,
): string {
  if (loan.anticipatedClosingDate) return assertCalendarDate(loan.anticipatedClosingDate);
  return addCalendarDays(calendarDateAt(at, loan.timezone), 45);
}
