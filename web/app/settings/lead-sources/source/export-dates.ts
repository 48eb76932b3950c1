import { LOCALE } from "@velto/utils/locale";
import type { ExportDates } from "./open-lead-export";

/** A day as it is written here, whatever the time in Greenwich. */
export const localDate = (date: Date): string =>
  [date.getFullYear(), date.getMonth() + 1, date.getDate()].map((part) => String(part).padStart(2, "0")).join("-");

export function lastThirtyDays(now: Date): ExportDates {
  const start = new Date(now);
  start.setDate(start.getDate() - 30);
  return { startDate: localDate(start), endDate: localDate(now) };
}

/** From the first moment of one day to the last one of the other. */
export function rangeOf({ startDate, endDate }: ExportDates): { startDate: number; endDate: number } {
  const at = (date: string, ...time: [number, number, number, number]) => {
    const [year = 0, month = 1, day = 1] = date.split("-").map(Number);
    return new Date(year, month - 1, day, ...time).getTime();
  };
  return { startDate: at(startDate, 0, 0, 0, 0), endDate: at(endDate, 23, 59, 59, 999) };
}

export const datesOf = ({ startDate, endDate }: { startDate: number; endDate: number }): ExportDates => ({
  startDate: localDate(new Date(startDate)),
  endDate: localDate(new Date(endDate)),
});

const day = new Intl.DateTimeFormat(LOCALE, { month: "short", day: "numeric", year: "numeric" });

export const formatDateRange = ({ startDate, endDate }: { startDate: number; endDate: number }): string =>
  `${day.format(startDate)} – ${day.format(endDate)}`;
