const HOUR = 60 * 60_000;
const DAY = 24 * HOUR;

/** Investors publish until eleven in New York. */
const PUBLISHED_BY = 16 * HOUR;

/** The last time at which the investors had published new sheets. */
export const lastPublication = (now: number): number => now - ((now - PUBLISHED_BY) % DAY);

const NEW_YORK = -5 * HOUR;
const dayInNewYork = (time: number): number => Math.floor((time + NEW_YORK) / DAY);

/** Whether a sheet replaces another one that doesn't hold yet: both were meant for the same day. */
export const endsBeforehand = (effectiveAt: number, waitingFor: number): boolean =>
  waitingFor > effectiveAt && dayInNewYork(waitingFor) === dayInNewYork(effectiveAt);

const isWeekday = (time: number): boolean => ![0, 6].includes(new Date(time).getUTCDay());

/** Whether this working day's sheets are out while this one is of an earlier day: its investor may only be late. */
export const isAwaited = (effectiveAt: number, now: number): boolean =>
  isWeekday(lastPublication(now)) && effectiveAt < lastPublication(now) - PUBLISHED_BY;

/** Whether a newer sheet should be there: the day on which this one came has passed, and another day's sheets are out. */
export function isLate(effectiveAt: number, now: number): boolean {
  let published = 0;
  for (let time = lastPublication(now); time > effectiveAt && published < 2; time -= DAY)
    if (isWeekday(time)) published += 1;
  return published === 2;
}
