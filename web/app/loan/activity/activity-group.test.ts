import { expect, onTestFinished, test, vi } from "vitest";
import { activityGroupName } from "./activity-group";

const at = (text: string) => new Date(`${text}T00:00:00`).getTime();

test.each([
  [
    "a Monday",
    "2026-12-28",
    [
      ["2026-12-28", "Today"],
      ["2026-12-30", "Today"],
      ["2026-12-27", "Yesterday"],
    ],
  ],
  [
    "a Sunday",
    "2026-12-27",
    [
      ["2026-12-26", "Yesterday"],
      ["2026-12-25", "This Month"],
    ],
  ],
  [
    "the first days of a month",
    "2026-12-03",
    [
      ["2026-11-30", "This Week"],
      ["2026-11-20", "This Year"],
    ],
  ],
  [
    "early January",
    "2026-01-02",
    [
      ["2025-12-29", "This Week"],
      ["2025-12-01", "2025"],
    ],
  ],
] as const)("%s", (_name, now, cases) => {
  const noon = new Date(`${now}T12:00:00`);
  for (const [date, group] of cases) expect([date, activityGroupName(at(date), noon)]).toEqual([date, group]);
});

test("yesterday has 24 hours, also after a clock change", () => {
  vi.stubEnv("TZ", "America/New_York");
  onTestFinished(() => void vi.unstubAllEnvs());
  const group = (time: string, now: string) => activityGroupName(Date.parse(time), new Date(now));
  expect(group("2027-03-13T23:30:00-05:00", "2027-03-15T12:00:00-04:00")).toBe("Yesterday");
  expect(group("2027-11-07T00:30:00-04:00", "2027-11-08T12:00:00-05:00")).toBe("This Month");
});
