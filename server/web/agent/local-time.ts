type Parts = Pick<Intl.DateTimeFormatOptions, "dateStyle" | "weekday" | "hour" | "minute" | "timeZoneName">;

/** Making one takes a hundred times as long as using it, and lists ask for thousands of days. */
const formats = new Map<string, Intl.DateTimeFormat>();

/** As the member's clock shows it. Pages name time zones that this machine may not know. */
export function localTime(at: Date, timeZone = "UTC", parts: Parts = { dateStyle: "short" }): string {
  const format = (zone: string) => {
    const key = JSON.stringify([zone, parts]);
    // Canada writes dates as everybody reads them: 2026-03-01.
    const made = formats.get(key) ?? new Intl.DateTimeFormat("en-CA", { ...parts, hourCycle: "h23", timeZone: zone });
    formats.set(key, made);
    return made;
  };
  try {
    return format(timeZone).format(at);
  } catch {
    return format("UTC").format(at);
  }
}

const CLOCK = { hour: "2-digit", minute: "2-digit", timeZoneName: "short" } as const;

/** A moment as the member's clock shows it, and as the borrower's does where that is another. */
export function momentAt(at: number | Date, timeZone: string | undefined, theirs: readonly string[] = []): string {
  const [own, ...others] = new Set(
    [timeZone, ...theirs].map((zone) => `${localTime(new Date(at), zone)}, ${localTime(new Date(at), zone, CLOCK)}`),
  );
  return others.length > 0 ? `${own} (where the borrower is: ${others.join(" or ")})` : own!;
}

/** With the day of the week, as in "Friday, 2027-01-01, 10:12 EST". */
export const momentInWords = (at: Date, timeZone: string | undefined): string =>
  `${localTime(at, timeZone, { weekday: "long" })}, ${momentAt(at, timeZone)}`;

/** By the calendar: last night is a day ago. */
export function daysSince(at: number, timeZone: string | undefined): number {
  const [day, today] = [at, Date.now()].map((each) => Date.parse(localTime(new Date(each), timeZone)));
  return Math.round((today! - day!) / 86_400_000);
}

/** A day with the time that has passed since: few models reckon well with dates. */
export function daysAgo(at: number, timeZone: string | undefined): string {
  return `${localTime(new Date(at), timeZone)} (${agoIn(daysSince(at, timeZone))})`;
}

export const agoIn = (days: number): string => (days === 0 ? "today" : days === 1 ? "yesterday" : `${days} days ago`);
