type Parts = Pick<Intl.DateTimeFormatOptions, "dateStyle" | "timeStyle" | "weekday">;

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

/** By the calendar: last night is a day ago. */
export function daysSince(at: number, timeZone: string | undefined): number {
  const [day, today] = [at, Date.now()].map((each) => Date.parse(localTime(new Date(each), timeZone)));
  return Math.round((today! - day!) / 86_400_000);
}

/** With the time that has passed: few models reckon with dates. */
export function daysAgo(at: number, timeZone: string | undefined): string {
  const days = daysSince(at, timeZone);
  const told = days === 0 ? "today" : days === 1 ? "yesterday" : `${days} days ago`;
  return `${localTime(new Date(at), timeZone)} (${told})`;
}
