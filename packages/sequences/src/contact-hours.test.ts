import { timeZonesOf } from "@velto/definitions/time-zones";
import { expect, test } from "vitest";
import { type Hours, nextClosing, nextOpening, USUAL_HOURS } from "./contact-hours";

const NIGHT = { start: "22:00", end: "06:00" };
/** Already closed in the east when they open in the west. */
const SHORT = { start: "09:00", end: "09:30" };

test.each<[string, string | undefined, Hours, string, string]>([
  ["at three in the morning", "ca", USUAL_HOURS, "2026-01-05T11:00:37Z", "2026-01-05T17:00:00Z"],
  ["in the evening", "oh", USUAL_HOURS, "2026-01-06T01:00:00Z", "2026-01-06T14:00:00Z"],
  ["a minute earlier", "OH", USUAL_HOURS, "2026-01-06T00:59:00Z", "2026-01-06T00:59:00Z"],
  ["where it is later in the east of the state", "tn", USUAL_HOURS, "2026-01-06T01:30:00Z", "2026-01-06T15:00:00Z"],
  ["where the west of the state still sleeps", "tx", USUAL_HOURS, "2026-01-05T15:30:00Z", "2026-01-05T16:00:00Z"],
  [
    "where only a part of the state changes its clocks",
    "az",
    USUAL_HOURS,
    "2026-07-07T02:30:00Z",
    "2026-07-07T16:00:00Z",
  ],
  ["somewhere", undefined, USUAL_HOURS, "2026-01-05T15:00:00Z", "2026-01-05T19:00:00Z"],
  ["in the night in which the clocks go back", "oh", USUAL_HOURS, "2026-11-01T02:00:00Z", "2026-11-01T14:00:00Z"],
  ["in the night in which they go forward", "oh", SHORT, "2027-03-14T02:00:00Z", "2027-03-14T13:00:00Z"],
  ["before hours that go over midnight", "ny", NIGHT, "2026-01-05T15:00:00Z", "2026-01-06T03:00:00Z"],
  ["during them", "ny", NIGHT, "2026-01-05T08:00:00Z", "2026-01-05T08:00:00Z"],
  ["before hours that a state never has in common", "tn", SHORT, "2026-01-05T14:10:00Z", "2026-01-05T15:00:00Z"],
])("%s (%s) the next opening is found", (_, state, hours, now, opening) => {
  expect(new Date(nextOpening(hours, Date.parse(now), timeZonesOf(state))).toISOString()).toBe(
    opening.replace("Z", ".000Z"),
  );
});

test("what is open ends where it is latest", () => {
  const closing = nextClosing(USUAL_HOURS, Date.parse("2026-01-05T18:00:12Z"), timeZonesOf("tn"));
  expect(new Date(closing).toISOString()).toBe("2026-01-06T01:00:00.000Z");
});
