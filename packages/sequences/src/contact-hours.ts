import type { OutboundSequenceStep } from "./outbound-sequences";

export type Hours = NonNullable<OutboundSequenceStep["executionWindow"]>;

/** Texts and calls by themselves. The law allows 8 to 21 (47 CFR 64.1200(c)(1)), some states end at 20. */
export const USUAL_HOURS: Hours = { start: "09:00", end: "20:00" };

const MINUTE = 60_000;
const DAY = 1440;

const formats = new Map<string, Intl.DateTimeFormat>();

/** Making a format takes a hundred times as long as using it. */
function clockFormat(timeZone: string): Intl.DateTimeFormat {
  const format =
    formats.get(timeZone) ?? new Intl.DateTimeFormat("en-GB", { hour: "2-digit", minute: "2-digit", timeZone });
  formats.set(timeZone, format);
  return format;
}

const minutesOf = (time: string) => {
  const [hours = 0, minutes = 0] = time.split(":").map(Number);
  return hours * 60 + minutes;
};

/** Minutes from one time of the day to the next time that it is another. */
const minutesUntil = (clock: number, time: string) => (minutesOf(time) - clock + DAY) % DAY;

/** Minutes of the day that have passed in a time zone. */
const clockAt = (at: number, timeZone: string) => minutesOf(clockFormat(timeZone).format(at));

/** How long the hours are still closed in a time zone, in minutes. */
function closedFor({ start, end }: Hours, at: number, timeZone: string): number {
  const clock = clockAt(at, timeZone);
  const [opens, closes] = [minutesUntil(clock, start), minutesUntil(clock, end)];
  // Hours that close before they open again are open now.
  if (start === end || opens === 0 || (closes > 0 && closes < opens)) return 0;
  // Where the clocks go forward in between, the hours open sooner; hours of half a morning would already be over.
  const late = (clockAt(at + opens * MINUTE, timeZone) - minutesOf(start) + DAY) % DAY;
  const sooner = opens - late;
  return clockAt(at + sooner * MINUTE, timeZone) === minutesOf(start) ? sooner : opens;
}

/** When several zones have no hours in common, those of the last zone count. */
const MOST_ROUNDS = 8;

/** The next moment in which the hours are open in all of these time zones: now, or later. */
export function nextOpening(hours: Hours, now: number, timeZones: readonly string[]): number {
  let at = now;
  for (let round = 0; round < MOST_ROUNDS; round += 1) {
    const wait = Math.max(...timeZones.map((timeZone) => closedFor(hours, at, timeZone)));
    if (wait === 0) return at;
    at += wait * MINUTE - (at % MINUTE);
  }
  return timeZones.length > 1 ? nextOpening(hours, now, timeZones.slice(-1)) : at;
}

/** When hours that are open now end in the first of these time zones. */
export function nextClosing({ end }: Hours, now: number, timeZones: readonly string[]): number {
  const left = timeZones.map((timeZone) => minutesUntil(minutesOf(clockFormat(timeZone).format(now)), end) || DAY);
  return now + Math.min(...left) * MINUTE - (now % MINUTE);
}
