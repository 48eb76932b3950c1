type Parts = Pick<Intl.DateTimeFormatOptions, "dateStyle" | "timeStyle">;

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
