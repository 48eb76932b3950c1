import { createHash } from "node:crypto";
import { parseValue } from "./document";
import type { Fields } from "./filter";
import { DataError, type Log } from "./log";
import type { Runtime } from "./runtime";
import type { Store } from "./store";
import type { Table } from "./table";

const CHANGES = "migrations:next";

/**
 * Brings the rows that an earlier version has stored to this version's schema, before any call is taken. Either all
 * changes are stored or none: data that still doesn't fit stays as it was.
 */
export async function upgrade(runtime: Runtime, store: Store, log: Log): Promise<void> {
  const known = log.validators();
  const current = new Map<string, string>();
  for (const [name, validator] of store.validators())
    current.set(name, createHash("sha256").update(JSON.stringify(validator)).digest("hex"));
  const doubtful = new Set([...current.keys()].filter((name) => current.get(name) !== known.get(name)));
  // A start without a change writes nothing, so that it also works on a full disk.
  const isOther = doubtful.size > 0 || known.size !== current.size;
  const hasChanges = (await runtime.functions.module("migrations")) !== undefined;
  if (!hasChanges && !isOther) return;

  const stopListening = runtime.onCommit((changes) => {
    for (const { table } of changes) if (table.check) doubtful.add(table.name);
  });
  try {
    await log.allOrNothing(async () => {
      // A row may need several changes, and fits the schema only after the last of them.
      store.checksRows = false;
      while (hasChanges && (await callNext(runtime)));
      store.checksRows = true;
      for (const name of doubtful) checkRows(store.define(name), log);
      if (isOther) log.noteValidators(current);
    });
  } finally {
    stopListening();
  }
}

async function callNext(runtime: Runtime): Promise<boolean> {
  const outcome = await runtime.mutation({ path: CHANGES, args: {}, identity: null, mayCallInternal: true });
  if (!outcome.success) throw new DataError(`Stored rows couldn't be brought to this version. ${outcome.message}`);
  return outcome.result === "true";
}

function checkRows({ name, number, check }: Table, log: Log): void {
  for (const { value } of log.rows(number)) {
    const { _id: _1, _creationTime: _2, ...fields } = parseValue(value) as Fields;
    const problem = check?.(fields, "row");
    if (!problem) continue;
    throw new DataError(
      `Stored rows of "${name}" don't fit this version: ${problem} Nothing was changed. Start the version that wrote ` +
        "them, or say in packages/backend/convex/migrations how they change.",
    );
  }
}
