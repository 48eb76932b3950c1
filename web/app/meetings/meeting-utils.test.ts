import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type Meeting, meetingAttendees, meetingDate, meetingJoinUrl, meetingTime } from "./meeting-utils";

beforeEach(() => void vi.stubEnv("TZ", "America/New_York"));
afterEach(() => void vi.unstubAllEnvs());

const person = { email: "nora@example.com" };
const eventFrom = (start: string, end: string): Meeting["event"] => {
  const time = (text: string) => (text.length === 10 ? { date: text } : { date_time: text, type: "datetime" as const });
  return {
    id: "1",
    calendar_id: "1",
    title: "",
    updated_at: "",
    organizer: person,
    is_cancelled: false,
    start: time(start),
    end: time(end),
    is_all_day: start.length === 10,
  };
};

test.each([
  ["2025-03-04", "2025-03-07", "Tuesday, March 4 – Thursday, March 6", "All Day"],
  ["2025-03-04", "2025-03-05", "Tuesday, March 4", "All Day"],
  ["2025-03-08", "2025-03-10", "Saturday, March 8 – Sunday, March 9", "All Day"],
  ["2025-03-04T19:00:00Z", "2025-03-04T19:30:00Z", "Tuesday, March 4", "2:00 PM – 2:30 PM"],
  ["2025-03-05T04:00:00Z", "2025-03-05T06:00:00Z", "Tuesday, March 4", "11:00 PM – Mar 5, 1:00 AM"],
])("from %s to %s: %s, %s", (start, end, date, time) => {
  const event = eventFrom(start, end);
  expect([meetingDate(event), meetingTime(event)]).toEqual([date, time]);
});

test("people are listed once, by the names known here, and rooms aren't people", () => {
  const event = {
    ...eventFrom("2025-03-04", "2025-03-05"),
    attendees: [
      { email: " NORA@example.com " },
      { email: "Ada@example.com", display_name: "ada t." },
      { email: "room@example.com", is_resource: true },
      { email: "leo@example.com", display_name: "Leo" },
      { email: "x@example.com" },
    ],
  };
  const contacts = [{ email: "ada@example.com", fullName: "", firstName: "Ada", lastName: "Thornquist" }];
  expect(meetingAttendees({ event, contacts }).map(({ name }) => name)).toEqual([
    ...["nora@example.com", "Ada Thornquist", "Leo", "x@example.com"],
  ]);
});

test.each([
  [{ conference: { url: "https://meet.example.com/a" }, location: "Room 4" }, "https://meet.example.com/a"],
  [{ location: "https://meet.example.com" }, "https://meet.example.com/"],
  [{ conference: { url: "javascript:alert(1)" }, location: "file:///etc/passwd" }, undefined],
  [{ location: "Room 4" }, undefined],
])("%j is joined at %s", (event, url) => {
  expect(meetingJoinUrl(event)).toBe(url);
});
