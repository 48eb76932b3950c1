/** Whether two records of plain values say the same. Absent members and undefined ones are alike. */
export function sameValue(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (typeof a !== "object" || typeof b !== "object" || a === null || b === null) return Object.is(a, b);
  if (Array.isArray(a) !== Array.isArray(b)) return false;
  const one = a as Record<string, unknown>;
  const other = b as Record<string, unknown>;
  for (const name in one) if (!sameValue(one[name], other[name])) return false;
  for (const name in other) if (other[name] !== undefined && one[name] === undefined) return false;
  return true;
}

/** The known value when the new one is equal, so that its readers needn't work anew. */
export const keepSame = <Value>(known: Value, next: Value): Value => (sameValue(known, next) ? known : next);
