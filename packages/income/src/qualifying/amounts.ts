/** Differences below this share come from binary fractions, not from anybody's pay. */
const TOLERANCE = 1e-9;

export const roundToCent = (amount: number): number => Math.round(amount * 100) / 100;

export const finiteOrZero = (value: number): number => (Number.isFinite(value) ? Math.max(0, value) : 0);

/** Share by which earnings fell short of what was expected; 0 when they did not. */
export function shortfall(expected: number, actual: number): number {
  if (expected <= 0) return 0;
  const share = (expected - actual) / expected;
  return share > TOLERANCE ? share : 0;
}

/** "More than 10 %": a drop of exactly a tenth does not count, however the division comes out. */
export const exceeds = (share: number, limit: number): boolean => share > limit + TOLERANCE;
