import { calendarTime } from "@velto/utils/calendar-date";

const AVERAGE_MONTH_DAYS = 30.4375;
const DAY = 86_400_000;

/** Days of the year up to and with the date, in average months; 0 for an invalid date. */
export function monthsElapsedInYear(date: string): number {
  const time = calendarTime(date);
  if (Number.isNaN(time)) return 0;
  return ((time - Date.UTC(new Date(time).getUTCFullYear(), 0, 1)) / DAY + 1) / AVERAGE_MONTH_DAYS;
}
