import { LOCALE } from "@velto/utils/locale";
import { mainTimeZoneOf } from "./time-zones";

export type Day = "mon" | "tue" | "wed" | "thu" | "fri" | "sat" | "sun";
export interface TimeRange {
  start: string;
  end: string;
}
export interface BusinessHours {
  hours: Record<Day, TimeRange[]>;
  timezone: string;
}

export const businessTimeZones: readonly { label: string; value: string }[] = [
  { label: "Eastern Time", value: "America/New_York" },
  { label: "Central Time", value: "America/Chicago" },
  { label: "Mountain Time", value: "America/Denver" },
  { label: "Arizona Time", value: "America/Phoenix" },
  { label: "Pacific Time", value: "America/Los_Angeles" },
  { label: "Alaska Time", value: "America/Anchorage" },
  { label: "Hawaii Time", value: "Pacific/Honolulu" },
  { label: "Puerto Rico Time", value: "America/Puerto_Rico" },
];

export const businessHourDays: readonly { label: string; value: Day }[] = [
  { label: "Monday", value: "mon" },
  { label: "Tuesday", value: "tue" },
  { label: "Wednesday", value: "wed" },
  { label: "Thursday", value: "thu" },
  { label: "Friday", value: "fri" },
  { label: "Saturday", value: "sat" },
  { label: "Sunday", value: "sun" },
];

const OFFICE_HOURS: TimeRange = { start: "09:00", end: "17:00" };

/** What a company begins with, on the clocks of its state. */
export function getDefaultBusinessHours(state?: string): BusinessHours {
  const day = () => [{ ...OFFICE_HOURS }];
  return {
    hours: { mon: day(), tue: day(), wed: day(), thu: day(), fri: day(), sat: [], sun: [] },
    timezone: mainTimeZoneOf(state),
  };
}

/** The company's own hours, or the default ones. */
export const hoursOf = (company: {
  businessHours?: BusinessHours | undefined;
  address?: { state?: string } | undefined;
}): BusinessHours => company.businessHours ?? getDefaultBusinessHours(company.address?.state);

const QUARTER = 15;
const LAST = 23 * 60 + 45;

export function toMinutes(time: string): number {
  const [hours = 0, minutes = 0] = time.split(":").map(Number);
  return hours * 60 + minutes;
}

const twoDigits = (value: number) => String(value).padStart(2, "0");

export const toTime = (minutes: number): string => `${twoDigits(Math.floor(minutes / 60))}:${twoDigits(minutes % 60)}`;

export const timeValues: readonly string[] = Array.from({ length: LAST / QUARTER + 1 }, (_, index) =>
  toTime(index * QUARTER),
);

export function formatBusinessTime(time: string): string {
  const [hours = "", minutes = ""] = time.split(":");
  return `${Number(hours) % 12 || 12}:${minutes} ${Number(hours) < 12 ? "AM" : "PM"}`;
}

/** The times that one end of a range may take without meeting another range of the day. */
export function getBusinessTimeOptions(times: readonly TimeRange[], index: number, field: keyof TimeRange): string[] {
  const range = times[index]!;
  const others = times.filter((_, at) => at !== index);
  // A stored time beside the quarter hours stays on offer.
  return [...new Set([...timeValues, range[field]])].sort().filter((time) => {
    const next: TimeRange = { ...range, [field]: time };
    return next.start < next.end && others.every(({ start, end }) => next.end <= start || next.start >= end);
  });
}

/** An hour, or the rest of the day if it is shorter: after the last range, else in the first gap before it. */
export function getNewBusinessTime(times: readonly TimeRange[]): TimeRange | null {
  const sorted = times.toSorted((a, b) => (a.start < b.start ? -1 : 1));
  const last = sorted.at(-1);
  if (!last) return { ...OFFICE_HOURS };
  const gaps = [
    { start: toMinutes(last.end), end: LAST },
    ...sorted.map(({ start }, index) => ({
      start: toMinutes(sorted[index - 1]?.end ?? "00:00"),
      end: toMinutes(start),
    })),
  ];
  for (const gap of gaps) {
    const start = Math.ceil(gap.start / QUARTER) * QUARTER;
    const end = Math.min(start + 60, Math.floor(gap.end / QUARTER) * QUARTER);
    if (start < end) return { start: toTime(start), end: toTime(end) };
  }
  return null;
}

/** The week in one line; neighbouring days with the same hours stand together. */
export function formatBusinessHours({ hours }: Pick<BusinessHours, "hours">): string {
  const groups: { days: string[]; text: string }[] = [];
  for (const { label, value } of businessHourDays) {
    const text = hours[value]
      .map(({ start, end }) => `${formatBusinessTime(start)}–${formatBusinessTime(end)}`)
      .join(", ");
    const current = groups.at(-1);
    if (current?.text === text) current.days.push(label.slice(0, 3));
    else groups.push({ days: [label.slice(0, 3)], text });
  }
  const open = groups.filter(({ text }) => text !== "");
  if (open.length === 0) return "Closed Every Day";
  return open
    .map(({ days, text }) => `${days.length > 1 ? `${days[0]!}–${days.at(-1)!}` : days[0]!} ${text}`)
    .join("; ");
}

/** The same with the time zone, for readers who may live in another one. */
export const hoursWithTimeZone = (company: BusinessHours): string =>
  `${formatBusinessHours(company)}, ${businessTimeZones.find(({ value }) => value === company.timezone)?.label ?? company.timezone}`;

const clocks = new Map<string, Intl.DateTimeFormat>();

/** Making a formatter takes a hundred times as long as using it. */
function clockOf(timeZone: string): Intl.DateTimeFormat {
  const parts = { weekday: "short", hour: "2-digit", minute: "2-digit", hourCycle: "h23" } as const;
  const clock = clocks.get(timeZone) ?? new Intl.DateTimeFormat(LOCALE, { timeZone, ...parts });
  clocks.set(timeZone, clock);
  return clock;
}

export function isOpenAt({ hours, timezone }: BusinessHours, at: number): boolean {
  const parts = Object.fromEntries(
    clockOf(timezone)
      .formatToParts(at)
      .map(({ type, value }) => [type, value]),
  );
  const time = `${parts["hour"]}:${parts["minute"]}`;
  return hours[parts["weekday"]!.toLowerCase() as Day].some(({ start, end }) => start <= time && time < end);
}
