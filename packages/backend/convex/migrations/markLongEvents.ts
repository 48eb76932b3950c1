import { timesOf } from "../lib/calendar";
import { changeRows } from "./migration";

/** A week finds what began long before it without looking through all events since. */
export const markLongEvents = changeRows("calendarEvents", ({ startsAt = 0, endsAt = 0, isLong }) =>
  timesOf({ startsAt, endsAt }).isLong === isLong ? null : timesOf({ startsAt, endsAt }),
);
