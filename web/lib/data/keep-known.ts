type Plain = Record<string, unknown>;

const isPlain = (value: unknown): value is Plain =>
  typeof value === "object" && value !== null && Object.getPrototypeOf(value) === Object.prototype;

/** Rows are compared by their id, or by that of the first record in them. */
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
 * Returns the next result of a read with all unchanged parts taken from the last one. Rows are recognised wherever they
 * have moved: a new row at the top must not render all the others again.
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
