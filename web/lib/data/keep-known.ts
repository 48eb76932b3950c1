type Plain = Record<string, unknown>;

const isPlain = (value: unknown): value is Plain =>
  typeof value === "object" && value !== null && Object.getPrototypeOf(value) === Object.prototype;

/** A row goes by its id, or by that of the first record in it. */
function idOf(row: unknown): unknown {
  if (!isPlain(row)) return undefined;
  if ("_id" in row) return row["_id"];
  for (const name in row) if (isPlain(row[name])) return row[name]["_id"];
  return undefined;
}

function keepRows(known: readonly unknown[], next: readonly unknown[]): readonly unknown[] {
  const rows = new Map(known.map((row, place) => [idOf(row) ?? place, row]));
  const kept = next.map((row, place) => keepKnown(rows.get(idOf(row) ?? place), row));
  return kept.length === known.length && kept.every((row, place) => row === known[place]) ? known : kept;
}

/**
 * The next result of a read, with each part of the last one that still says the same. Rows are known again wherever they
 * stand now: one that comes in above the others must not have all of them drawn anew.
 */
export function keepKnown(known: unknown, next: unknown): unknown {
  if (Array.isArray(known) && Array.isArray(next)) return keepRows(known, next);
  if (!isPlain(known) || !isPlain(next)) return Object.is(known, next) ? known : next;
  const kept: Plain = {};
  let [count, isSame] = [0, true];
  for (const name in next) {
    kept[name] = keepKnown(known[name], next[name]);
    isSame &&= name in known && kept[name] === known[name];
    count += 1;
  }
  return isSame && count === Object.keys(known).length ? known : kept;
}
