type Parts = Pick<Intl.DateTimeFormatOptions, "dateStyle" | "timeStyle" | "weekday">;

/** As the member's clock shows it. Pages name time zones that this machine may not know. */
export function localTime(at: Date, timeZone = "UTC", parts: Parts = { dateStyle: "short" }): string {
  // Canada writes dates as everybody reads them: 2026-03-01.
  const format = (zone: string) => new Intl.DateTimeFormat("en-CA", { ...parts, hourCycle: "h23", timeZone: zone });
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
