import { expect, test } from "vitest";
import { isLate } from "./publication";

test.each([
  // 2 March 2026 is a Monday. Investors publish by 16:00 UTC.
  ["2026-03-02T13:00", "2026-03-03T15:59", false],
  ["2026-03-02T13:00", "2026-03-03T16:00", true],
  ["2026-03-02T18:00", "2026-03-03T16:00", false],
  ["2026-03-06T13:00", "2026-03-09T15:59", false],
  ["2026-03-06T13:00", "2026-03-09T16:00", true],
  ["2026-03-10T13:00", "2026-03-09T16:00", false],
])("a sheet of %s at %s is late: %s", (effectiveAt, now, late) => {
  expect(isLate(Date.parse(`${effectiveAt}Z`), Date.parse(`${now}Z`))).toBe(late);
});
