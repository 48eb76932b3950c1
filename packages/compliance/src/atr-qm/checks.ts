import { isCalendarDate } from "@velto/utils/calendar-date";

// Messages name the quantity in the words of the loan file, because loan officers read them.

export function nonnegative(value: number, name: string): number {
  if (!Number.isFinite(value) || value < 0)
    throw new RangeError(`QM underwriting requires a finite, nonnegative ${name}.`);
  return value;
}

export function positiveInteger(value: number, name: string): number {
  if (!Number.isSafeInteger(value) || value < 1)
    throw new RangeError(`QM underwriting requires a positive whole-number ${name}.`);
  return value;
}

export function calendarDate(value: string, name: string): string {
  if (!isCalendarDate(value)) throw new RangeError(`QM underwriting requires ${name} as a valid YYYY-MM-DD date.`);
  return value;
}
