import type { api } from "@velto/backend/convex/_generated/api";
import type { FunctionReturnType } from "convex/server";
import { addDays, endOfWeek, format, isSameMonth, parse, startOfWeek } from "date-fns";

export const MINUTES_PER_DAY = 1440;
const SNAP_MINUTES = 15;

/** Minutes of the day at which an appointment may begin. */
export const TIME_SLOTS = Array.from({ length: MINUTES_PER_DAY / SNAP_MINUTES }, (_, slot) => slot * SNAP_MINUTES);

export interface ScheduleEvent {
  id: string;
  accepted: boolean;
  label: string;
  start: Date;
  end: Date;
  syncError?: string;
}

type StoredEvent = FunctionReturnType<typeof api.calendarEvents.listForWeek>[number];

const dayOf = (date: string) => parse(date, "yyyy-MM-dd", new Date());

/** All-day events follow the member's own clock. */
export const scheduleEvent = ({ title, startsAt, endsAt, days, ...event }: StoredEvent): ScheduleEvent => ({
  ...event,
  label: title.trim() || "Untitled Meeting",
  start: days ? dayOf(days.from) : new Date(startsAt),
  end: days ? dayOf(days.to) : new Date(endsAt),
});

export interface RenderDay {
  /** Midnight. */
  date: Date;
  label: string;
  events: ScheduleEvent[];
}

interface SpanningEvent extends ScheduleEvent {
  /** Grid lines: the first day's, and the one after the last day. */
  startColumn: number;
  endColumn: number;
}

const touches = ({ start, end }: ScheduleEvent, day: Date) => start < addDays(day, 1) && end > day;

/**
 * A week from Sunday to Saturday. Events of a day or longer are shown above the columns. Days may have 23 or 25 hours.
 */
export function getDaysForRender({ selectedDate, events }: { selectedDate: Date; events: readonly ScheduleEvent[] }) {
  const first = startOfWeek(selectedDate);
  const last = endOfWeek(selectedDate);
  const dates = Array.from({ length: 7 }, (_, day) => addDays(first, day));
  const isTimed = ({ start, end }: ScheduleEvent) => end < addDays(start, 1);
  const timed = events.filter(isTimed);
  const spanningEvents = events
    .filter((event) => !isTimed(event))
    .flatMap((event): SpanningEvent[] => {
      const days = dates.flatMap((day, index) => (touches(event, day) ? [index] : []));
      return days.length > 0 ? [{ ...event, startColumn: days[0]! + 1, endColumn: days.at(-1)! + 2 }] : [];
    });
  const monthLabel = isSameMonth(first, last)
    ? format(first, "LLLL y")
    : `${format(first, "LLL")} - ${format(last, "LLL")} ${format(first, "y")}`;
  return {
    days: dates.map((date): RenderDay => ({
      date,
      label: format(date, "E d"),
      events: timed.filter((event) => touches(event, date)),
    })),
    monthLabel,
    spanningEvents,
  };
}

const minuteOf = (time: Date) => time.getHours() * 60 + time.getMinutes() + time.getSeconds() / 60;

/** The minutes that an event covers in a day's column; undefined if it isn't on that day. */
export function placeInDay(
  day: Date,
  { start, end }: Pick<ScheduleEvent, "start" | "end">,
): { from: number; to: number } | null {
  const next = addDays(day, 1);
  if (end <= day || start >= next || end <= start) return null;
  const from = start <= day ? 0 : minuteOf(start);
  const to = end >= next ? MINUTES_PER_DAY : minuteOf(end);
  // When the clock goes back, an event may end at an earlier time than it began.
  return to > from ? { from, to } : { from, to: Math.min(from + (+end - +start) / 60_000, MINUTES_PER_DAY) };
}

/** Position and height of a span of minutes in its column. */
export const spanStyle = ({ from, to }: { from: number; to: number }) => ({
  top: `${(from / MINUTES_PER_DAY) * 100}%`,
  height: `${((to - from) / MINUTES_PER_DAY) * 100}%`,
});

/** The part of the column in which a press chooses this slot. */
export const slotBand = (minute: number) => ({
  from: Math.max(0, minute - SNAP_MINUTES / 2),
  to: minute === TIME_SLOTS.at(-1) ? MINUTES_PER_DAY : minute + SNAP_MINUTES / 2,
});

export function slotTime(day: Date, minute: number): Date {
  const time = new Date(day);
  time.setHours(Math.floor(minute / 60), minute % 60, 0, 0);
  return time;
}

/** "2 pm", "2:15 pm". */
export function slotLabel(minute: number): string {
  const hour = Math.floor(minute / 60);
  const past = minute % 60 ? `:${String(minute % 60).padStart(2, "0")}` : "";
  return `${hour % 12 || 12}${past} ${hour < 12 ? "am" : "pm"}`;
}

export const slotName = (time: Date): string => format(time, "EEEE, MMMM d, h:mm aaa");

const MOMENT = "MMM d, h:mm aaa";

export const spanText = ({ label, start, end }: ScheduleEvent): string =>
  `${label} · ${format(start, MOMENT)} – ${format(end, MOMENT)}`;
