import { afterEach, beforeEach, expect, test, vi } from "vitest";
import {
  getDaysForRender,
  placeInDay,
  type ScheduleEvent,
  scheduleEvent,
  slotBand,
  slotTime,
  TIME_SLOTS,
} from "./week";

beforeEach(() => void vi.stubEnv("TZ", "America/New_York"));
afterEach(() => void vi.unstubAllEnvs());

const event = (start: string, end: string, id = start): ScheduleEvent => ({
  id,
  accepted: true,
  label: id,
  start: new Date(start),
  end: new Date(end),
});
const day = (text: string) => new Date(`${text}T00:00`);

test.each([
  ["2025-04-02", "Mar - Apr 2025"],
  ["2027-01-01", "Dec - Jan 2026"],
  ["2025-03-04", "March 2025"],
])("the week of %s is called %s", (date, label) => {
  const { days, monthLabel } = getDaysForRender({ selectedDate: day(date), events: [] });
  expect(monthLabel).toBe(label);
  expect(days.map(({ date: midnight }) => [midnight.getDay(), midnight.getHours()])).toEqual(
    [0, 1, 2, 3, 4, 5, 6].map((weekday) => [weekday, 0]),
  );
});

/** The columns in which an event is shown, or its row above them. */
function placesOf(one: ScheduleEvent, week: string) {
  const { days, spanningEvents } = getDaysForRender({ selectedDate: day(week), events: [one] });
  const [spanning] = spanningEvents;
  return spanning
    ? `${spanning.startColumn}-${spanning.endColumn}`
    : days.flatMap(({ events }, index) => (events.length > 0 ? [index] : []));
}

test.each([
  ["an hour", "2025-03-04T09:00", "2025-03-04T10:00", [2]],
  ["over midnight", "2025-03-04T23:00", "2025-03-05T01:00", [2, 3]],
  ["a minute less than a day", "2025-03-04T09:00", "2025-03-05T08:59", [2, 3]],
  ["a day", "2025-03-04T09:00", "2025-03-05T09:00", "3-5"],
  ["from the week before into the next", "2025-02-27T09:00", "2025-03-10T09:00", "1-8"],
  ["until the week's first midnight", "2025-02-27T09:00", "2025-03-02T00:00", []],
])("%s", (_name, start, end, places) => {
  expect(placesOf(event(start, end), "2025-03-04")).toEqual(places);
});

test("days are calendar days on the nights when the clocks change", () => {
  // When clocks change, a day has 23 or 25 hours; 24 hours of a long day aren't the whole day.
  expect(placesOf(event("2025-03-09T00:00", "2025-03-10T00:00"), "2025-03-09")).toBe("1-2");
  expect(placesOf(event("2025-11-02T00:00", "2025-11-03T00:00"), "2025-11-02")).toBe("1-2");
  expect(placesOf(event("2025-11-02T04:00:00Z", "2025-11-03T04:00:00Z"), "2025-11-02")).toEqual([0]);
  const night = event("2025-03-08T23:30", "2025-03-09T03:30");
  expect(placeInDay(day("2025-03-08"), night)).toEqual({ from: 1410, to: 1440 });
  expect(placeInDay(day("2025-03-09"), night)).toEqual({ from: 0, to: 210 });
  expect(placeInDay(day("2025-03-10"), night)).toBeNull();
  // From 1:30 to 1:15, when the clock goes back in between.
  const twice = event("2025-11-02T05:30:00Z", "2025-11-02T06:15:00Z");
  expect(placeInDay(day("2025-11-02"), twice)).toEqual({ from: 90, to: 135 });
});

test("whole days are the same days in every time zone", () => {
  const stored = { id: "1" as never, accepted: true, title: "Offsite", syncError: undefined };
  const offsite = { ...stored, startsAt: 0, endsAt: 0, days: { from: "2025-03-08", to: "2025-03-10" } };
  for (const zone of ["America/New_York", "Pacific/Auckland", "UTC"]) {
    vi.stubEnv("TZ", zone);
    expect(placesOf(scheduleEvent(offsite), "2025-03-04")).toBe("7-8");
    expect(placesOf(scheduleEvent(offsite), "2025-03-09")).toBe("1-2");
  }
});

test("a press means the nearest quarter of an hour", () => {
  const slotAt = (minute: number) =>
    TIME_SLOTS.find((slot) => minute >= slotBand(slot).from && minute < slotBand(slot).to);
  expect([0, 845, 850, 1418, 1439].map(slotAt)).toEqual([0, 840, 855, 1425, 1425]);
  expect(slotTime(day("2025-03-04"), 1425)).toEqual(new Date("2025-03-04T23:45"));
});
