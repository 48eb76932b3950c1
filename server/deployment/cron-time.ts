import type { CronJob } from "convex/server";

const DAYS = ["sun", "mon", "tue", "wed", "thu", "fri", "sat"];
const MONTHS = ["jan", "feb", "mar", "apr", "may", "jun", "jul", "aug", "sep", "oct", "nov", "dec"];

/** The first time after the given one (both in milliseconds) at which the schedule is due. Its hours are UTC. */
export function nextTime(schedule: CronJob["schedule"], after: number): number {
  switch (schedule.type) {
    case "interval": {
      const {
        seconds = 0,
        minutes = 0,
        hours = 0,
      } = schedule as { seconds?: number; minutes?: number; hours?: number };
      return after + ((hours * 60 + minutes) * 60 + seconds) * 1000;
    }
    case "hourly":
      return nextMatch(`${schedule.minuteUTC ?? 0} * * * *`, after);
    case "daily":
      return nextMatch(`${schedule.minuteUTC ?? 0} ${schedule.hourUTC} * * *`, after);
    case "weekly":
      return nextMatch(`${schedule.minuteUTC ?? 0} ${schedule.hourUTC} * * ${schedule.dayOfWeek.slice(0, 3)}`, after);
    case "monthly":
      return nextMatch(`${schedule.minuteUTC ?? 0} ${schedule.hourUTC} ${schedule.day} * *`, after);
    case "cron":
      return nextMatch(schedule.cron, after);
    default:
      return schedule satisfies never;
  }
}

function nextMatch(pattern: string, after: number): number {
  const [minute = "", hour = "", day = "", month = "", weekday = ""] = pattern.trim().toLowerCase().split(/\s+/);
  const minutes = parseField(minute, 0, 59);
  const hours = parseField(hour, 0, 23);
  const days = parseField(day, 1, 31);
  const months = parseField(month, 1, 12, MONTHS);
  const weekdays = parseField(weekday, 0, 7, DAYS);
  if (weekdays.has(7)) weekdays.add(0);
  // As ever with cron: when both kinds of day are given, either is enough.
  const eitherDay = !day.startsWith("*") && !weekday.startsWith("*");
  const isDay = (time: Date) => {
    const [byDate, byWeekday] = [days.has(time.getUTCDate()), weekdays.has(time.getUTCDay())];
    return eitherDay ? byDate || byWeekday : byDate && byWeekday;
  };
  const time = new Date(after);
  time.setUTCSeconds(0, 0);
  time.setUTCMinutes(time.getUTCMinutes() + 1);
  // February 29th comes again after eight years at most.
  for (const end = after + 9 * 366 * 24 * 3600 * 1000; time.getTime() < end;) {
    if (!months.has(time.getUTCMonth() + 1) || !isDay(time)) time.setUTCHours(24, 0);
    else if (!hours.has(time.getUTCHours())) time.setUTCMinutes(60);
    else if (!minutes.has(time.getUTCMinutes())) time.setUTCMinutes(time.getUTCMinutes() + 1);
    else return time.getTime();
  }
  throw new Error(`The schedule "${pattern}" never comes.`);
}

function parseField(text: string, low: number, high: number, names: string[] = []): Set<number> {
  const toNumber = (part: string) => {
    const value = names.includes(part) ? names.indexOf(part) + low : Number(part);
    if (part === "" || !Number.isInteger(value) || value < low || value > high) {
      throw new Error(`"${text}" is no part of a schedule.`);
    }
    return value;
  };
  const values = new Set<number>();
  for (const part of text.split(",")) {
    const [range = "", step] = part.split("/");
    const [first = "", last] = range.split("-");
    const start = range === "*" ? low : toNumber(first);
    const end = range === "*" || (last === undefined && step !== undefined) ? high : toNumber(last ?? first);
    const width = step === undefined ? 1 : Number(step);
    if (!(width >= 1)) throw new Error(`"${text}" is no part of a schedule.`);
    for (let value = start; value <= end; value += width) values.add(value);
  }
  return values;
}
