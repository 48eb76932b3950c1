import { localFormat } from "@velto/utils/local-format";
import { LOCALE } from "@velto/utils/locale";
/** Moments nearer than this many milliseconds are told by their distance, others by their date. */
export const DYNAMIC_DATE_THRESHOLD = 259200000;

export const SECONDS_PER_MINUTE = 60;

/** Each unit with how many of it make the next one. */
export const relativeUnits = [
  ["seconds", SECONDS_PER_MINUTE],
  ["minutes", 60],
  ["hours", 24],
  ["days", 7],
  ["weeks", 4.34524],
  ["months", 12],
] as const;

/** Their narrow texts are wrong or unreadable. */
export const localesWithBrokenNarrowRelativeFormatting = ["br", "fr", "nb", "nn", "no", "ro", "sv"];

type Locale = string | undefined;

/** The same text for the same value, in whatever order its members are written. */
export function stableStringify(value: unknown): string {
  return JSON.stringify(value, (_, part: unknown) =>
    part && typeof part === "object" && !Array.isArray(part)
      ? Object.fromEntries(Object.entries(part).toSorted(([a], [b]) => (a < b ? -1 : 1)))
      : part,
  );
}

/** Works out each distinct call once, for as long as the program runs: for what is costly to make and asked for in few ways. */
export function memoize<Args extends unknown[], Result>(make: (...args: Args) => Result) {
  const made = new Map<string, Result>();
  return (...args: Args): Result => {
    const key = stableStringify(args);
    const known = made.get(key);
    if (known !== undefined) return known;
    const result = make(...args);
    made.set(key, result);
    return result;
  };
}

export const dateTimeFormat = memoize((locale: Locale, options: Intl.DateTimeFormatOptions) =>
  localFormat(options, locale),
);
export const relativeTimeFormat = memoize(
  (locale: Locale = LOCALE, options?: Intl.RelativeTimeFormatOptions) => new Intl.RelativeTimeFormat(locale, options),
);

export function capitalize(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1);
}

export function formatRelativeDate(date: Date, locale?: string): string {
  const language = locale || LOCALE;
  const broken = localesWithBrokenNarrowRelativeFormatting.some(
    (name) => language === name || language.startsWith(`${name}-`),
  );
  const format = relativeTimeFormat(language, { style: broken ? "short" : "narrow", numeric: "auto" });
  let distance = (date.getTime() - Date.now()) / 1000;
  if (Math.abs(distance) < SECONDS_PER_MINUTE) return format.format(0, "seconds");
  for (const [unit, count] of relativeUnits) {
    // "yesterday" is the day before today, however many hours ago.
    const rounded = unit === "days" ? -daysAgo(date) : Math.round(distance);
    if (Math.abs(distance) < count) return format.format(rounded, unit);
    distance /= count;
  }
  return capitalize(format.format(Math.round(distance), "years"));
}

/** "Mar 14", with the year when it is another one. */
export function formatShortDate(date: Date, locale?: string): string {
  const year = date.getFullYear() === new Date().getFullYear() ? undefined : "numeric";
  return capitalize(dateTimeFormat(locale || undefined, { day: "numeric", month: "short", year }).format(date));
}

/** The whole date with its time. */
export function formatVerboseDate(date: Date, locale?: string): string {
  const options = { day: "numeric", month: "numeric", year: "numeric", hour: "numeric", minute: "numeric" } as const;
  return capitalize(dateTimeFormat(locale || undefined, options).format(date));
}

export function formatDynamicDate(date: Date, locale?: string): string {
  const isNear = Math.abs(date.getTime() - Date.now()) <= DYNAMIC_DATE_THRESHOLD;
  return isNear ? formatRelativeDate(date, locale) : formatShortDate(date, locale);
}

/** When something happened. Seen from a clock that is slow it would lie ahead: what has just come came now. */
export const formatPastDate = (date: Date, locale?: string): string =>
  formatDynamicDate(new Date(Math.min(date.getTime(), Date.now())), locale);

const clockTime = localFormat({ hour: "numeric", minute: "2-digit", hour12: true });
const weekday = localFormat({ weekday: "long" });
const weekdayAndDate = localFormat({ weekday: "short", month: "short", day: "numeric" });

/** Days on the calendar: those of a clock change last 23 or 25 hours. */
function daysAgo(date: Date): number {
  const dayOf = (moment: Date) => Date.UTC(moment.getFullYear(), moment.getMonth(), moment.getDate());
  return (dayOf(new Date()) - dayOf(date)) / 86_400_000;
}

/** When somebody wrote or called: "Today at 3:07 PM", "Tuesday at 9:15 AM", "Tue, Mar 5 at 11:40 PM". */
export function formatMessageTimestamp(timestamp: number): string {
  const date = new Date(timestamp);
  const days = daysAgo(date);
  const near = days === 0 ? "Today" : days === 1 ? "Yesterday" : weekday.format(date);
  const day = days <= 7 ? near : weekdayAndDate.format(date);
  // The engine puts a narrow space before "PM".
  return `${day} at ${clockTime.format(date).replace(/\s/g, " ")}`;
}
