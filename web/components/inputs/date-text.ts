import type { Reading } from "@velto/ui/hooks/use-formatted-input";
import { isCalendarDate } from "@velto/utils/calendar-date";
import { format, getDaysInMonth, isValid, parse } from "date-fns";

const STORED = "yyyy-MM-dd";
const PASTED = [STORED, "M/d/yyyy", "MMM d, yyyy", "MMMM d, yyyy"];

const UNFINISHED = "Enter the whole date with a four-digit year, such as 05/01/2024.";

export const writeDate = (date: Date | undefined): string => (date ? format(date, STORED) : "");

/** While a year is typed, the input reports 0002, 0020 and 0202 before 2024. */
export function readDate(text: string, pattern = STORED): Date | undefined {
  const date = parse(text, pattern, new Date(2000, 0));
  return isValid(date) && date.getFullYear() >= 1000 ? date : undefined;
}

/** Typed keys that are a complete date, in whichever part of the input they began. */
export const readTypedDate = (keys: string): Date | undefined =>
  readDate(keys, "MMddyyyy") ?? readDate(keys.replaceAll(/[.-]/g, "/"), "M/d/yyyy");

/** Maximum values of month, day and year, in the input's order. */
const GREATEST = [12, 31, 9999];

const partsOf = (date: Date | undefined): number[] =>
  date ? [date.getMonth() + 1, date.getDate(), date.getFullYear()] : [];

/**
 * The date's parts after typing these keys, beginning at `part`: like the input, it moves on once another digit
 * wouldn't fit.
 */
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

/**
 * Whether the keys hold separators, as in "1/2/2027". Date inputs ignore them and would read "1/2" as the twelfth
 * month.
 */
export const hasSeparator = (keys: string): boolean => /[/.-]/.test(keys);

/** The part of the date in which typing began, derived from what the input has made of the first keys. */
export function partTyped(keys: string, before: Date | undefined, text: string): number {
  const now = partsOf(readDate(text)).join();
  return now
    ? Math.max(
        0,
        GREATEST.findIndex((_, part) => typeParts(partsOf(before), keys, part).join() === now),
      )
    : 0;
}

/**
 * The date for keys typed with separators, as the input's value; undefined while the year is missing or the date
 * doesn't exist.
 */
export function writeSeparated(keys: string, before: Date | undefined, part: number): string | undefined {
  const whole = readTypedDate(keys);
  if (whole) return writeDate(whole);
  // Two separators mean that all three parts were typed.
  const first = /\d[/.-]\d+[/.-]/.test(keys) ? 0 : part;
  const [month = 0, day = 0, year = 0] = typeParts(partsOf(before), keys, first);
  const text = [String(year).padStart(4, "0"), ...[month, day].map((each) => String(each).padStart(2, "0"))].join("-");
  return isCalendarDate(text) && year > 0 ? text : undefined;
}

/**
 * Explains why a date was refused. The input reports nothing about a date that doesn't exist, so this reads the typed
 * keys; the part in which they began follows from the result.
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
