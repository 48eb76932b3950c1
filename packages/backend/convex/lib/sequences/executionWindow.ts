import type { OutboundSequenceStep } from "@velto/sequences/outbound-sequences";

const MINUTE = 60_000;
const DAY = 1440;

const minutesOf = (time: string) => {
  const [hours = 0, minutes = 0] = time.split(":").map(Number);
  return hours * 60 + minutes;
};

function clockAt(time: number, timeZone: string): number {
  const format = new Intl.DateTimeFormat("en-GB", { hour: "2-digit", minute: "2-digit", timeZone });
  return minutesOf(format.format(time));
}

/** The next moment in which a step may be carried out: now, or when its hours begin where the borrower lives. */
export function nextOpening(
  window: OutboundSequenceStep["executionWindow"],
  now: number,
  timeZone = "America/New_York",
): number {
  if (!window) return now;
  const [start, end, clock] = [minutesOf(window.start), minutesOf(window.end), clockAt(now, timeZone)];
  const isOpen = start < end ? clock >= start && clock < end : clock >= start || clock < end;
  return isOpen ? now : now + ((start - clock + DAY) % DAY) * MINUTE;
}
