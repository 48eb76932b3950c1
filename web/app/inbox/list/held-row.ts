/** The row under the pointer, as it was when the pointer reached it. */
export interface HeldRow {
  key: string;
  place: number;
  /** Rows above it, the nearest first; null at the top of the list, where new ones push the others down. */
  above: readonly string[] | null;
}

const NEIGHBOURS = 5;

export function holdRow(keys: readonly string[], place: number, isAtTop: boolean): HeldRow | null {
  const key = keys[place];
  const above = isAtTop ? null : keys.slice(Math.max(0, place - NEIGHBOURS), place).toReversed();
  return key === undefined ? null : { key, place, above };
}

/**
 * Keeps the row under the pointer in place while the others move: a member who is about to click must not open the
 * conversation that has just taken its place.
 */
export function keepHeldRow<Row>(
  rows: readonly Row[],
  keyOf: (row: Row) => string,
  held: HeldRow | null,
): readonly Row[] {
  const row = held && rows.find((candidate) => keyOf(candidate) === held.key);
  if (!row) return rows;
  const others = rows.filter((candidate) => candidate !== row);
  // A row that has moved to the top meanwhile doesn't mark the place any more.
  const place = held.above
    ? 1 + others.findLastIndex((candidate) => held.above!.includes(keyOf(candidate)))
    : Math.min(held.place, others.length);
  return rows[place] === row ? rows : others.toSpliced(place, 0, row);
}
