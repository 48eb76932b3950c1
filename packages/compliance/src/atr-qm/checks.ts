// Messages name the quantity in the words of the loan file, because loan officers read them.

export function nonnegative(value: number, name: string): number {
  if (!Number.isFinite(value) || value < 0)
    throw new RangeError(`QM underwriting requires a finite, nonnegative ${name}.`);
  return value;
}

export function positiveInteger(value: number, name: string): number {
  if (!Number.isSafeInteger(value) || value < 1)
    throw new RangeError(`QM underwriting requires a positive whole-number ${name}.`);
  return value;
}

export function calendarDate(value: string, name: string): string {
  if (!/^\d{4}-\d{2}-\d{2}$/.test(value) || !readsBack(value))
    throw new RangeError(`QM underwriting requires ${name} as a valid YYYY-MM-DD date.`);
  return value;
}

/** Engines roll 30 February over into March; a real date comes back as it was written. */
function readsBack(value: string): boolean {
  const time = Date.parse(`${value}T00:00:00Z`);
  return Number.isFinite(time) && new Date(time).toISOString().startsWith(value);
}

/** Whole cents, halves going up; the amount stays in dollars. */
export function toCents(amount: number): number {
  return Math.round(amount * 100) / 100;
}
