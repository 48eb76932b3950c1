import { addCalendarDays, calendarTime, isCalendarDate } from "@velto/utils/calendar-date";

const DAY = 86_400_000;

/** Months of the year that a date has behind it: 31 January is 1, 15 March is 2 and 15/31. */
export function getMonthsElapsed(date: string): number {
  const time = calendarTime(date);
  if (Number.isNaN(time)) return 0;
  const day = new Date(time);
  const monthDays = new Date(Date.UTC(day.getUTCFullYear(), day.getUTCMonth() + 1, 0)).getUTCDate();
  return day.getUTCMonth() + day.getUTCDate() / monthDays;
}

/** How many months of the elapsed year the job has paid: it may have begun within the year. */
export function getMonthsPaid(start: string, end: string, elapsed = getMonthsElapsed(end)): number {
  if (!isCalendarDate(start) || start > end) return elapsed;
  const eve = addCalendarDays(start, -1);
  return eve.slice(0, 4) === end.slice(0, 4) ? elapsed - getMonthsElapsed(eve) : elapsed;
}

/** Whole months by the calendar, the last day included: 1 July to 30 June are twelve, in a leap year too. */
export function getHistoryMonths(start: string, end: string): number {
  const first = new Date(calendarTime(start));
  const after = new Date(calendarTime(end) + DAY);
  const months = (after.getUTCFullYear() - first.getUTCFullYear()) * 12 + after.getUTCMonth() - first.getUTCMonth();
  return Math.max(0, months - (after.getUTCDate() < first.getUTCDate() ? 1 : 0)) || 0;
}
