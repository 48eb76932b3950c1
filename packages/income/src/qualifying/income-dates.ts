import { calendarTime } from "@velto/utils/calendar-date";

const AVERAGE_MONTH_DAYS = 30.4375;
const DAY = 86_400_000;

/** Months of the year that a date has behind it: 31 January is 1, 15 March is 2 and 15/31. */
export function getMonthsElapsed(date: string): number {
  const time = calendarTime(date);
  if (Number.isNaN(time)) return 0;
  const day = new Date(time);
  const monthDays = new Date(Date.UTC(day.getUTCFullYear(), day.getUTCMonth() + 1, 0)).getUTCDate();
  return day.getUTCMonth() + day.getUTCDate() / monthDays;
}

export function getHistoryMonths(start: string, end: string): number {
  const days = (calendarTime(end) - calendarTime(start)) / DAY;
  return days > 0 ? days / AVERAGE_MONTH_DAYS : 0;
}
