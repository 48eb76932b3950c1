import type { Reading } from "@velto/ui/hooks/use-formatted-input";
import { isCalendarDate } from "@velto/utils/calendar-date";
import { format, getDaysInMonth, isValid, parse } from "date-fns";

const STORED = "yyyy-MM-dd";
const PASTED = [STORED, "M/d/yyyy", "MMM d, yyyy", "MMMM d, yyyy"];

const UNFINISHED = "Enter the whole date with a four-digit year, such as 05/01/2024.";

export const writeDate = (date: Date | undefined): string => (date ? format(date, STORED) : "");

/** While a year is typed the input gives 0002, 0020 and 0202 on the way to 2024. */
export function readDate(text: string, pattern = STORED): Date | undefined {
  const date = parse(text, pattern, new Date(2000, 0));
  return isValid(date) && date.getFullYear() >= 1000 ? date : undefined;
}

/** Keys that are a whole date by themselves, whichever part of the input they began in. */
export const readTypedDate = (keys: string): Date | undefined =>
  readDate(keys, "MMddyyyy") ?? readDate(keys.replaceAll(/[.-]/g, "/"), "M/d/yyyy");

/** The greatest value of month, day and year, in the order in which the input has them. */
const GREATEST = [12, 31, 9999];

const partsOf = (date: Date | undefined): number[] =>
  date ? [date.getMonth() + 1, date.getDate(), date.getFullYear()] : [];

/** What keys make of a date's parts, from `part` on: the input moves on by itself once no further digit would fit. */
function typeParts(date: readonly number[], keys: string, part: number): number[] {
  const parts = [...date];
  let digits = "";
  for (const key of keys) {
    if (/\d/.test(key)) parts[part] = Number((digits += key));
    const isFull = Number(digits) * 10 > GREATEST[part]! || digits.length === String(GREATEST[part]).length;
    if (!digits || (/\d/.test(key) && !isFull)) continue;
    digits = "";
    if (++part > 2) break;
  }
  return parts;
}

/** With separators, as in "1/2/2027". Inputs pass over them: to them "1/2" is the twelfth month. */
export const hasSeparator = (keys: string): boolean => /[/.-]/.test(keys);

/** In which part of the date the first keys were typed, by what the input has made of them. */
export function partTyped(keys: string, before: Date | undefined, text: string): number {
  const now = partsOf(readDate(text)).join();
  return now
    ? Math.max(
        0,
        GREATEST.findIndex((_, part) => typeParts(partsOf(before), keys, part).join() === now),
      )
    : 0;
}

/** The date, as an input holds it, that separated keys stand for so far; nothing while it has no year, or doesn't exist. */
export function writeSeparated(keys: string, before: Date | undefined, part: number): string | undefined {
  const whole = readTypedDate(keys);
  if (whole) return writeDate(whole);
  // With two of them all three parts are there.
  const first = /\d[/.-]\d+[/.-]/.test(keys) ? 0 : part;
  const [month = 0, day = 0, year = 0] = typeParts(partsOf(before), keys, first);
  const text = [String(year).padStart(4, "0"), ...[month, day].map((each) => String(each).padStart(2, "0"))].join("-");
  return isCalendarDate(text) && year > 0 ? text : undefined;
}

/**
 * Why a date isn't taken. The input tells nothing of a date that doesn't exist, so this follows the keys: in which part
 * they began is only known by the result.
 */
export function explainRefusal(keys: string, before?: Date): string {
  for (const first of GREATEST.keys()) {
    const [month = 0, day = 0, year = 0] = typeParts(partsOf(before), keys, first);
    if (month < 1 || month > 12 || year < 1000) continue;
    const start = new Date(year, month - 1);
    if (day > getDaysInMonth(start)) return `${format(start, "MMMM yyyy")} has no day ${day}.`;
  }
  return UNFINISHED;
}

export function readPastedDate(text: string): Reading<string> {
  const date = PASTED.map((pattern) => readDate(text.trim(), pattern)).find(Boolean) ?? readTypedDate(text.trim());
  return date ? { value: writeDate(date) } : { refusal: explainRefusal(text.trim()) };
}
