/*
 * Pins the text and time arithmetic of business hours with tables of cases. Days are written as
 * short strings, which `ranges` turns into the `TimeRange` lists that the functions take. The
 * summary and opening cases start from the default week for Texas.
 */
import { expect, test } from "vitest";
import {
  formatBusinessHours,
  formatBusinessTime,
  getBusinessTimeOptions,
  getDefaultBusinessHours,
  getNewBusinessTime,
  isOpenAt,
  type TimeRange,
} from "./business-hours";

/** "09:00-12:00 13:00-17:00" */
const ranges = (text: string): TimeRange[] =>
  text.split(" ").flatMap((range) => {
    const [start, end] = range.split("-");
    // An empty string still splits into one piece without an end, so it yields no range. That is
    // how a case writes a closed day.
    return start && end ? [{ start, end }] : [];
  });

// Starts round up and ends round down to quarter hours: the gap 10:10–10:50 offers 10:15–10:45,
// while 12:00–12:10 offers nothing.
test.each([
  ["", "09:00-17:00"],
  ["09:00-17:00", "17:00-18:00"],
  ["09:00-23:30", "23:30-23:45"],
  ["13:00-23:45 00:30-12:00", "00:00-00:30"],
  ["00:00-10:10 10:50-23:45", "10:15-10:45"],
  ["00:00-12:00 12:10-23:45", null],
])("to %j the next range is %j", (times, next) => {
  expect(getNewBusinessTime(ranges(times))).toEqual(next === null ? null : ranges(next)[0]);
});

test("a range grows into free time only, and a time beside the quarter hours stays on offer", () => {
  const day = ranges("09:10-12:00 13:00-17:00");
  const ends = getBusinessTimeOptions(day, 0, "end");
  expect([ends[0], ends.at(-1)]).toEqual(["09:15", "13:00"]);
  const starts = getBusinessTimeOptions(day, 0, "start");
  expect(starts).toContain("09:10");
  expect(starts.at(-1)).toBe("11:45");
  expect(getBusinessTimeOptions(day, 1, "start")[0]).toBe("12:00");
});

test.each([
  [{}, "Mon–Fri 9:00 AM–5:00 PM"],
  [
    { mon: "09:00-12:00 13:00-17:00", tue: "09:00-12:00 13:00-17:00", wed: "", thu: "", fri: "", sat: "10:00-14:00" },
    "Mon–Tue 9:00 AM–12:00 PM, 1:00 PM–5:00 PM; Sat 10:00 AM–2:00 PM",
  ],
  [{ tue: "", thu: "", fri: "" }, "Mon 9:00 AM–5:00 PM; Wed 9:00 AM–5:00 PM"],
  [{ tue: "", wed: "", thu: "", fri: "", mon: "", sun: "00:00-00:15" }, "Sun 12:00 AM–12:15 AM"],
  [{ tue: "", wed: "", thu: "", fri: "", mon: "" }, "Closed Every Day"],
])("%j reads %j", (changed, summary) => {
  const { hours } = getDefaultBusinessHours("tx");
  for (const [day, text] of Object.entries(changed)) hours[day as keyof typeof hours] = ranges(text);
  expect(formatBusinessHours({ hours })).toBe(summary);
});

test("noon and midnight are twelve", () => {
  expect(["00:00", "12:00", "13:30"].map(formatBusinessTime)).toEqual(["12:00 AM", "12:00 PM", "1:30 PM"]);
});

// Texas is six hours behind UTC in January, so 15:00Z is 9:00 AM on a Monday. The end is
// exclusive: 23:00Z, 5:00 PM, is already closed.
test.each([
  ["2027-01-04T15:00:00Z", true],
  ["2027-01-04T14:59:00Z", false],
  ["2027-01-04T23:00:00Z", false],
  ["2027-01-03T18:00:00Z", false],
])("a company in Texas at %s", (at, isOpen) => {
  expect(isOpenAt(getDefaultBusinessHours("tx"), Date.parse(at))).toBe(isOpen);
});
