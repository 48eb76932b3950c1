/** Differences below this share come from binary fractions, not from a change in pay. */
const TOLERANCE = 1e-9;

export const finiteOrZero = (value: number): number => (Number.isFinite(value) ? Math.max(0, value) : 0);

/** Pay comes in whole cents. Divided by months it may differ by part of a cent, which is no decline. */
export const isBelow = (actual: number, expected: number): boolean => expected - actual > 0.01 - TOLERANCE;

/** Share by which a month's earnings fell short of what was expected; 0 when they did not. */
export const shortfall = (expected: number, actual: number): number =>
  expected > 0 && isBelow(actual, expected) ? (expected - actual) / expected : 0;

/** "More than 10 %": a drop of exactly a tenth does not count, however the division comes out. */
export const exceeds = (share: number, limit: number): boolean => share > limit + TOLERANCE;
