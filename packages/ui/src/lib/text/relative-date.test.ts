import { afterEach, beforeEach, expect, test, vi } from "vitest";
import {
  dateTimeFormat,
  DYNAMIC_DATE_THRESHOLD,
  formatDynamicDate,
  formatMessageTimestamp,
  formatPastDate,
  formatRelativeDate,
  memoize,
} from "./relative-date";

const NOW = new Date(2026, 5, 15, 12).getTime();
const SECOND = 1000;
const MINUTE = 60 * SECOND;

beforeEach(() => {
  vi.useFakeTimers({ now: NOW });
});
afterEach(() => {
  vi.useRealTimers();
});

test.each([
  [-30 * SECOND, "now"],
  [30 * SECOND, "now"],
  [-MINUTE, "1m ago"],
  [-90 * SECOND, "1m ago"],
  [90 * SECOND, "in 2m"],
  [-59.7 * MINUTE, "60m ago"],
  [-24 * 60 * MINUTE, "yesterday"],
  // Late on the day before yesterday, and early yesterday.
  [-36.1 * 60 * MINUTE, "2d ago"],
  [-35.9 * 60 * MINUTE, "yesterday"],
  [37 * 60 * MINUTE, "in 2d"],
  [-DYNAMIC_DATE_THRESHOLD, "3d ago"],
  [-DYNAMIC_DATE_THRESHOLD - 1, "Jun 12"],
  [-200 * 24 * 60 * MINUTE, "Nov 27, 2025"],
])("%d ms from now reads %s", (distance, text) => {
  expect(formatDynamicDate(new Date(NOW + distance), "en-US")).toBe(text);
});

test("what has happened never lies ahead, however slow the clock is", () => {
  expect([10, -10].map((minutes) => formatPastDate(new Date(NOW + minutes * MINUTE), "en-US"))).toEqual([
    "now",
    "10m ago",
  ]);
});

test("far moments count years, and French never gets its narrow texts", () => {
  const hourAgo = new Date(NOW - 60 * MINUTE);
  expect(formatRelativeDate(new Date(2024, 5, 1), "en-US")).toBe("2y ago");
  expect(formatRelativeDate(hourAgo, "fr-CA")).toBe(
    new Intl.RelativeTimeFormat("fr-CA", { style: "short", numeric: "auto" }).format(-1, "hour"),
  );
});

test.each([
  [0, 15, "Today at 3:07 PM"],
  [1, 0, "Yesterday at 12:07 AM"],
  [7, 9, "Monday at 9:07 AM"],
  [8, 23, "Sun, Jun 7 at 11:07 PM"],
  [-1, 9, "Tuesday at 9:07 AM"],
])("a message of %d days ago", (days, hour, text) => {
  expect(formatMessageTimestamp(new Date(2026, 5, 15 - days, hour, 7).getTime())).toBe(text);
});

test("works out each distinct call once, whatever the order of its options", () => {
  expect(dateTimeFormat("en-US", { day: "numeric", month: "short" })).toBe(
    dateTimeFormat("en-US", { month: "short", day: "numeric" }),
  );
  const answer = vi.fn((..._args: unknown[]): number | undefined => undefined);
  const remembered = memoize(answer);
  remembered([1, 2]);
  remembered([1, 2]);
  answer.mockReturnValue(0);
  remembered([2, 1]);
  remembered([2, 1]);
  expect(answer).toHaveBeenCalledTimes(3);
});
