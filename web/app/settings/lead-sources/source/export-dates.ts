import { localFormat } from "@velto/utils/local-format";
import { writeDate } from "@/components/inputs/date-text";
import type { ExportDates } from "./open-lead-export";

export function lastThirtyDays(now: Date): ExportDates {
  const start = new Date(now);
  start.setDate(start.getDate() - 30);
  return { startDate: writeDate(start), endDate: writeDate(now) };
}

/** From the beginning of the first day to the end of the last. */
export function rangeOf({ startDate, endDate }: ExportDates): { startDate: number; endDate: number } {
  const at = (date: string, ...time: [number, number, number, number]) => {
    const [year = 0, month = 1, day = 1] = date.split("-").map(Number);
    return new Date(year, month - 1, day, ...time).getTime();
  };
  return { startDate: at(startDate, 0, 0, 0, 0), endDate: at(endDate, 23, 59, 59, 999) };
}

export const datesOf = ({ startDate, endDate }: { startDate: number; endDate: number }): ExportDates => ({
  startDate: writeDate(new Date(startDate)),
  endDate: writeDate(new Date(endDate)),
});

const day = localFormat({ month: "short", day: "numeric", year: "numeric" });

export const formatDateRange = ({ startDate, endDate }: { startDate: number; endDate: number }): string =>
  `${day.format(startDate)} – ${day.format(endDate)}`;
