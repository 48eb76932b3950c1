import { queryGeneric } from "convex/server";
import type { Value } from "convex/values";
import { answer, checkRunning, currentFrame, type Frame } from "./frame";

interface Page {
  page: Value[];
}

interface Query extends AsyncIterableIterator<Value> {
  collect: (this: Query) => Promise<Value[]>;
  paginate: (this: Query, options: unknown) => Promise<Page>;
}

/**
 * The package fetches rows as JSON text, for `collect` even one by one; most of a list's time went there. Here they
 * are handed over directly. `take`, `first` and `unique` go through `collect`, too.
 */
export async function shortenReads(): Promise<void> {
  const prototype = await findPrototype();
  const { collect, paginate } = prototype;
  prototype.collect = async function () {
    const frame = currentFrame.getStore();
    return frame ? collectIn(frame, this) : collect.call(this);
  };
  prototype.paginate = async function (options) {
    const page = await paginate.call(this, options);
    const rows = currentFrame.getStore()?.pageRows;
    return rows ? { ...page, page: rows.map((row) => copy(row.value)) } : page;
  };
}

/** The class of database queries isn't exported; any query function can make one. */
async function findPrototype(): Promise<Query> {
  let prototype: unknown;
  const finder = queryGeneric({
    handler: (ctx) => {
      prototype = Object.getPrototypeOf(ctx.db.query("any").fullTableScan());
    },
  }) as unknown as { invokeQuery(args: string): Promise<string> };
  await finder.invokeQuery("[{}]");
  return prototype as Query;
}

async function collectIn(frame: Frame, query: Query): Promise<Value[]> {
  checkRunning(frame);
  while (frame.nested) await frame.nested;
  query[Symbol.asyncIterator]();
  const stream = frame.streams.get(frame.streams.size - 1)!;
  const rows: Value[] = [];
  answer(frame, () => {
    for (let document = stream.next(); document; document = stream.next()) rows.push(copy(document.value));
  });
  await query.return!();
  return rows;
}

/** Functions may change what they got. */
function copy(value: Value): Value {
  if (value === null || typeof value !== "object") return value;
  if (Array.isArray(value)) return value.map(copy);
  if (value instanceof ArrayBuffer) return value.slice(0);
  const result: Record<string, Value | undefined> = { ...(value as Record<string, Value>) };
  for (const name in result) {
    const entry = result[name];
    if (typeof entry === "object" && entry !== null) result[name] = copy(entry);
  }
  return result as Value;
}
