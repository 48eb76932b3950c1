/*
 * Checks that a table gives the same answers from index keys on the disk as from rows in memory,
 * also after changes, rollbacks, reopening and damage to the file. One data file with 3000 rows
 * and their stored keys is built before the tests. Each test copies it and spoils or changes only
 * its copy, so none depends on what another did. The tests drive a `Store` directly, except the
 * last, which sends a query through a running deployment. Spied getters belong to a prototype that
 * all tables share, so the tests that replace them restore them at the end.
 */
import { copyFileSync, mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { dice } from "@velto/utils/testing/dice";
import { DatabaseSync } from "@photostructure/sqlite";
import { ConvexHttpClient } from "convex/browser";
import { anyApi, defineSchema, defineTable, queryGeneric } from "convex/server";
import { v } from "convex/values";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { startDeployment } from "./deployment";
import type { Document } from "./document";
import { AFTER, keyOf } from "./keys";
import type { NotLoaded } from "./loader";
import { Log } from "./log";
import { searchTable } from "./search";
import { makeSecrets } from "./secrets";
import { IndexScan, type Scan } from "./sorted-index";
import { Store, type Schema } from "./store";
import { Table } from "./table";

/**
 * The order of the two fields is a parameter so that one index name can stand for two sortings.
 * `Store` hands the field list as text to the stored indexes, which drop an index whose text
 * differs.
 */
const sortedBy = (...fields: ["group" | "rank", "group" | "rank"]) =>
  defineSchema({
    rows: defineTable({ group: v.string(), rank: v.number() })
      .index("by_group", fields)
      .searchIndex("search_group", { searchField: "group", filterFields: ["rank"] }),
  });
const schema = sortedBy("group", "rank");
const GROUPS = ["", "a", "a\0b", "É", "\ue000", "\ufffd", "😀", "Zoé Ash"];

let folder: string;
let file: string;
const open = (path: string, options: Schema = schema, memoryBytes?: number) =>
  new Store(Log.open(path), options, memoryBytes);
const end = (store: Store) => {
  // The loader has to stop before the log that it reads from is closed.
  store.close();
  store.log.close();
};

beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), "velto-indexes-"));
  file = join(folder, "data.sqlite");
  const store = open(file);
  const table = store.table("rows");
  table.scan("by_group", "", AFTER, false);
  // Eight groups in turn give each 375 rows, and within a group the ranks rise by 8.
  for (let rank = 0; rank < 3000; rank++) store.insert("rows", { group: GROUPS[rank % GROUPS.length]!, rank });
  store.commit();
  while (table.storeSomeKeys()) table.load();
  end(store);
});
afterAll(() => rmSync(folder, { recursive: true }));

const all = (scan: Scan) => {
  const found: Document[] = [];
  for (let document = scan.next(); document; document = scan.next()) found.push(document);
  return found;
};

test("a table answers from the disk as from memory, whatever a transaction does and while it is being loaded", () => {
  const copy = join(folder, "random.sqlite");
  copyFileSync(file, copy);
  const { below: pick } = dice(7);
  let store = open(copy, schema, 100_000);
  let table = store.table("rows");
  // `store.table` would have loaded a small table and thrown for a large one without stored keys.
  // Getting a table that isn't loaded therefore shows that the disk answers.
  expect(table.isLoaded).toBe(false);
  type Row = { id: string; group: string; rank: number };
  const rowFrom = ({ id, value }: Document): Row => ({ id, group: value.group as string, rank: value.rank as number });
  // `stored` models what is committed, `current` adds the running transaction. A full rollback
  // goes back to the first, a commit copies the second into it.
  let stored = new Map(all(table.scan("by_group", "", AFTER, false)).map((row) => [row.id, rowFrom(row)]));
  expect(stored.size).toBe(3000);
  let current = new Map(stored);

  const change = () => {
    const known = [...current.values()];
    // There is always a row to pick: 120 rounds with 8 changes each remove at most 960 of the
    // 3000.
    const target = known[pick(known.length)]!;
    const fields = { group: GROUPS[pick(GROUPS.length)]!, rank: pick(50) };
    const kind = pick(3);
    if (kind === 0) {
      const id = store.insert("rows", fields);
      current.set(id, { id, ...fields });
    } else if (kind === 1) {
      store.replace(table, table.get(target.id)!, fields);
      current.set(target.id, { id: target.id, ...fields });
    } else {
      store.remove(table, table.get(target.id)!);
      current.delete(target.id);
    }
  };
  const compare = () => {
    const group = GROUPS[pick(GROUPS.length)]!;
    const [from, to] = [keyOf(group), keyOf(group) + AFTER];
    const expected = [...current.values()].filter((row) => row.group === group).map(({ id }) => id);
    const upwards = all(table.scan("by_group", from, to, false));
    // Ids are compared without their order because ranks below 50 repeat, and the model doesn't
    // say which of two equal ranks comes first. The checks below cover the order of ranks and that
    // walking down is the exact reverse.
    expect(upwards.map(({ id }) => id).toSorted()).toEqual(expected.toSorted());
    expect(upwards.map((row) => rowFrom(row))).toEqual(upwards.map(({ id }) => current.get(id)));
    const ranks = upwards.map(({ value }) => value.rank as number);
    expect(ranks).toEqual(ranks.toSorted((a, b) => a - b));
    // Words match whatever their case: "é" has to find "É", and "ZOÉ" the row "Zoé Ash". The rows
    // "a" must stay out although "as" begins with that letter.
    const { index } = searchTable(table, "search_group", [{ type: "Search", fieldPath: "group", value: "as ZOÉ é" }]);
    const found = all(new IndexScan(index, "", AFTER, false)).map(({ id }) => id);
    const named = [...current.values()].filter((row) => ["É", "Zoé Ash"].includes(row.group)).map(({ id }) => id);
    expect(found.toSorted()).toEqual(named.toSorted());
    const downwards = all(table.scan("by_group", from, to, true)).map(({ id }) => id);
    expect(downwards.reverse()).toEqual(upwards.map(({ id }) => id));
  };

  for (let round = 0; round < 120; round++) {
    // A walk goes on while rows before, behind and under it change.
    const scan = table.scan("by_group", "", AFTER, pick(2) === 0);
    for (let step = 0; step < 5; step++) {
      change();
      const found = scan.next();
      // A removed row would be missing from `current` and an outdated one would differ, so the
      // walk may return neither. At its end both sides are undefined.
      expect(found && current.get(found.id)).toEqual(found && rowFrom(found));
    }
    // Each round starts with no open changes, so this is 5, and a rollback to it takes back just
    // the three changes that follow. The copy of the model has to be made at the same point.
    const savepoint = store.savepoint();
    const before = new Map(current);
    for (let step = 0; step < 3; step++) change();
    if (pick(2) === 0) {
      store.rollback(savepoint);
      current = before;
    }
    compare();
    if (pick(3) === 0) {
      store.rollback();
      current = new Map(stored);
    } else {
      store.commit();
      stored = new Map(current);
    }
    compare();
    if (round === 40) {
      // The transaction has ended, so nothing is lost by closing. Opening succeeds without loading
      // only if the commits so far have kept the stored keys in step with the rows.
      end(store);
      store = open(copy, schema, 100_000);
      table = store.table("rows");
    }
    // Some rows at a time, beside the transactions.
    if (round > 60 && !table.isFilled) table.load(0);
    // The same two steps that `Store.table` takes for a small table. The remaining 19 rounds run
    // with the table loaded.
    if (round === 100) {
      table.load();
      table.isLoaded = true;
    }
  }
  end(store);
});

test("who reads through a large table once takes no memory from what is used again and again", () => {
  const copy = join(folder, "memory.sqlite");
  copyFileSync(file, copy);
  const store = open(copy);
  const table = store.table("rows");
  const used = () => all(table.scan("by_group", keyOf("a"), keyOf("a") + AFTER, false)).length;
  expect(used()).toBe(used());
  expect(all(table.scan("by_group", "", AFTER, false))).toHaveLength(3000);
  // The size is read before `used` runs again, so this third read can't influence it. The 375 rows
  // read repeatedly stay, the other 2625 don't, though the default memory limit has room for them.
  expect(table.documents.size).toBe(used());
  end(store);
});

/** Of a table that is still being read. */
function loadingOf(task: () => unknown): Promise<void> | undefined {
  try {
    task();
    return undefined;
  } catch (error) {
    return (error as NotLoaded).loading;
  }
}

test("a very large table answers by an index that is new, and is in memory only until its keys are stored", async () => {
  vi.spyOn(Table.prototype, "isVeryLarge", "get").mockReturnValue(true);
  const copy = join(folder, "new.sqlite");
  copyFileSync(file, copy);
  const row = v.object({ group: v.string(), rank: v.number() });
  // This schema lacks `by_group`, so opening drops its stored keys, and those of `by_rank` have to
  // be built from the rows.
  const store = open(copy, defineSchema({ rows: defineTable(row).index("by_rank", ["rank"]) }));
  const table = store.table("rows");
  const numbers = Array.from({ length: 3000 }, (_, rank) => rank);
  const ranks = () => all(table.scan("by_rank", "", AFTER, false)).map(({ value }) => value.rank);
  // A query needs the index just when it has reached the disk.
  let waits: Promise<void> | undefined;
  // Has to be in place before `loadAhead` starts the work. It queries in the moment when the keys
  // are complete but the rows are still in memory, and keeps the first promise it gets.
  store.loader.alone = async (task) => {
    if (table.isLoaded && !table.lacksKeys) waits ??= loadingOf(ranks);
    task();
  };
  store.loadAhead();
  await expect.poll(() => table.lacksKeys || table.isLoaded).toBe(false);
  await waits;
  expect(ranks()).toEqual(numbers);
  store.insert("rows", { group: "a", rank: -1 });
  store.remove(table, table.scan("by_rank", keyOf(7), AFTER, false).next()!);
  store.commit();
  // Position 7 holds rank 7, the first row at or after `keyOf(7)`. The result begins -1, 0, and
  // goes from 6 to 8.
  const changed = [-1, ...numbers.toSpliced(7, 1)];
  expect(ranks()).toEqual(changed);
  // No query has sorted by it yet, so the whole table is read again.
  await loadingOf(() => table.scan("by_creation_time", "", AFTER, false));
  expect(ranks()).toEqual(changed);
  end(store);
  vi.restoreAllMocks();
});

test("indexes that may not fit their rows are made anew", () => {
  const change = (sql: string) => (path: string) => {
    const database = new DatabaseSync(path);
    database.exec(sql);
    database.close();
  };
  // The first three characters are the table number in base 36, here 4, and 24 more make up the 27
  // that an id needs.
  const NEW = `004${"z".repeat(24)}`;
  const cases: [name: string, spoil: (path: string) => void][] = [
    // A version without these indexes stores the row and the time alone.
    [
      "older",
      change(`INSERT INTO t4 SELECT 9999, '${NEW}', replace(value, id, '${NEW}') FROM t4 WHERE row = 1;
        UPDATE state SET timestamp = timestamp + 1`),
    ],
    ["cut off", change("UPDATE indexes SET isWhole = 0")],
    [
      "sorted otherwise, and back",
      (path) => {
        // Opening with the other order already drops the stored `by_group`, so the original schema
        // doesn't find it afterwards.
        const store = open(path, sortedBy("rank", "group"));
        expect(store.define("rows").isStored).toBe(true);
        end(store);
      },
    ],
  ];
  for (const [name, spoil] of cases) {
    const copy = join(folder, `${name}.sqlite`);
    copyFileSync(file, copy);
    spoil(copy);
    const store = open(copy);
    const table = store.define("rows");
    // Uses `define`, since `table` may throw while keys are lacking. The name is compared too so
    // that a failure shows its case.
    expect([name, table.lacksKeys]).toEqual([name, true]);
    table.load();
    table.isLoaded = true;
    while (table.storeSomeKeys()) table.load();
    end(store);
    const again = open(copy);
    expect(again.define("rows").lacksKeys).toBe(false);
    expect(all(again.table("rows").scan("by_group", "", AFTER, false)).length).toBe(name === "older" ? 3001 : 3000);
    end(again);
  }
});

test("a row that somebody took away behind the indexes' back is noticed, and calls get what is there", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  vi.spyOn(Table.prototype, "isWorthLoading", "get").mockReturnValue(false);
  const dataFolder = join(folder, "gone");
  mkdirSync(dataFolder);
  makeSecrets(join(dataFolder, "secrets.json"));
  copyFileSync(file, join(dataFolder, "data.sqlite"));
  const database = new DatabaseSync(join(dataFolder, "data.sqlite"));
  // Leaves the time in `state` alone, so the keys still pass for current and one of them points to
  // a row that is gone. It shows only when a query follows that key.
  database.exec("DELETE FROM t4 WHERE row = 7");
  database.close();
  const ranks = queryGeneric(async (ctx) => (await ctx.db.query("rows").withIndex("by_group").collect()).length);
  const deployment = await startDeployment({ dataFolder, modules: { rows: { ranks } }, schema });
  expect(await new ConvexHttpClient(deployment.url).query(anyApi.rows!.ranks!, {})).toBe(2999);
  expect(console.error).toHaveBeenCalledWith(expect.stringContaining("They are made anew."));
  await deployment.close();
  vi.restoreAllMocks();
});
