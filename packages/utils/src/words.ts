import { isCalendarDate } from "./calendar-date";

/** A date as its field shows it; any other text as it is. */
const shownText = (text: string): string =>
  isCalendarDate(text) ? text.replace(/^(\d+)-(\d+)-(\d+)$/, "$2/$3/$1") : text;

/** A stored value as people write it, such as an address or a list; empty for a value without words. */
export function wordsOf(value: unknown): string {
  if (value === null || value === undefined) return "";
  if (typeof value !== "object") return shownText(String(value as string | number | boolean));
  const parts = Object.values(value).map(wordsOf).filter(Boolean);
  return parts.join(Array.isArray(value) ? "; " : ", ");
}
