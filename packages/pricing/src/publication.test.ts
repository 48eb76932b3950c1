import { expect, test } from "vitest";
import { endsBeforehand, isLate } from "./publication";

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

test.each([
  ["an hour earlier on the same day", "2026-03-03T13:00", "2026-03-03T14:00", true],
  ["on the evening before", "2026-03-03T01:00", "2026-03-03T14:00", false],
  ["later", "2026-03-03T15:00", "2026-03-03T14:00", false],
])("a sheet that begins %s ends a waiting one: %s, %s, %s", (_, effectiveAt, waitingFor, ends) => {
  expect(endsBeforehand(Date.parse(`${effectiveAt}Z`), Date.parse(`${waitingFor}Z`))).toBe(ends);
});
