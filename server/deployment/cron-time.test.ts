import { expect, test } from "vitest";
import { nextTime } from "./cron-time";

const cases: [Parameters<typeof nextTime>[0], string][] = [
  [{ type: "interval", minutes: 5 }, "2024-02-28T10:35:20Z"],
  [{ type: "hourly", minuteUTC: 30 }, "2024-02-28T11:30:00Z"],
  [{ type: "daily", hourUTC: 9 }, "2024-02-29T09:00:00Z"],
  [{ type: "weekly", dayOfWeek: "sunday", hourUTC: 0, minuteUTC: 5 }, "2024-03-03T00:05:00Z"],
  [{ type: "monthly", day: 31, hourUTC: 12 }, "2024-03-31T12:00:00Z"],
  [{ type: "cron", cron: "*/20 8-10 * * mon-fri" }, "2024-02-28T10:40:00Z"],
  [{ type: "cron", cron: "0 0 29 2 *" }, "2024-02-29T00:00:00Z"],
  [{ type: "cron", cron: "0 6 1 * fri" }, "2024-03-01T06:00:00Z"],
];

test.each(cases)("%j", (schedule, expected) => {
  expect(nextTime(schedule, Date.parse("2024-02-28T10:30:20Z"))).toBe(Date.parse(expected));
});

test.each(["60 * * * *", "* * * *", "x * * * *", "*/0 * * * *"])("%s is no schedule", (cron) => {
  expect(() => nextTime({ type: "cron", cron }, 0)).toThrow("no part of a schedule");
});
