import {
  chmodSync,
  copyFileSync,
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  renameSync,
  rmdirSync,
  rmSync,
  statSync,
} from "node:fs";
import { dirname, join } from "node:path";
import { DatabaseSync, type DatabaseSyncInstance } from "@photostructure/sqlite";
import { noteOlder } from "./web/database";
import { learnSentMail } from "./web/sent-mail";

const DATA = "deployment/data.sqlite";
const ACCOUNTS = "web/accounts.sqlite";
const FILES = "deployment/files";
/** Small, and written as a whole. */
const PLAIN = ["deployment/secrets.json", "web/secret", "telephone-orders.jsonl"];
/** What a data folder holds of a company. All else belongs to one computer, or is made anew. */
const STORES = ["deployment", "web", "telephone-orders.jsonl"];

/** Copies the data while no other program uses it. A running deployment locks its data, and makes the copy itself. */
export type CopyData = (file: string) => Promise<void>;

/**
 * Copies everything that a data folder holds of a company, also one in use. Stored files never change, so those that come
 * while the others are copied are fetched at the end; accounts and data are copied one right after the other.
 */
export async function copyStores(
  from: string,
  to: string,
  copyData: CopyData = copyAtRest(from),
  copyMore: (folder: string) => Promise<void> | void = () => {},
): Promise<void> {
  if (!STORES.some((name) => existsSync(join(from, name)))) throw new Error(`There is no data of Velto in ${from}.`);
  if (existsSync(to)) throw new Error(`${to} is there already. Name a new folder.`);
  // Only a whole copy gets its name, and half of one would go on filling the disk.
  const made = `${to}.part`;
  rmSync(made, { recursive: true, force: true });
  mkdirSync(made, { recursive: true, mode: 0o700 });
  try {
    copyFiles(from, made);
    if (existsSync(join(from, ACCOUNTS))) copyDatabase(join(from, ACCOUNTS), placeFor(made, ACCOUNTS));
    if (existsSync(join(from, DATA))) {
      await copyData(placeFor(made, DATA));
      makeSingle(join(made, DATA));
    }
    for (const name of PLAIN) if (existsSync(join(from, name))) copyFileSync(join(from, name), placeFor(made, name));
    copyFiles(from, made);
    checkStores(made);
    await copyMore(made);
    renameSync(made, to);
  } catch (error) {
    rmSync(made, { recursive: true, force: true });
    throw error;
  }
}

/** The folder that keeps the data which a restored copy has replaced. */
export const placeAside = (to: string, now: Date): string =>
  join(to, `before-${now.toISOString().slice(0, 19).replaceAll(":", "")}`);

/**
 * Replaces the data, or only one of its stores, with a copy. The old data stays in a folder beside it, whose path is
 * returned.
 */
export function bringBack(copy: string, to: string, now: Date, store?: string): string | undefined {
  // Reading the folder fails with the reason when this user has no right to it.
  const there = readdirSync(copy);
  const stores = STORES.filter((name) => there.includes(name) && (!store || name === store));
  if (stores.length === 0) throw new Error(`There is no copy of Velto's data in ${join(copy, store ?? "")}.`);
  checkStores(copy);
  const aside = placeAside(to, now);
  // Copied beside the present data first, so that a full disk leaves that in place. A restore that was interrupted
  // begins anew.
  const fresh = join(to, "restored.part");
  rmSync(fresh, { recursive: true, force: true });
  try {
    for (const name of stores) cpSync(join(copy, name), placeFor(fresh, name), { recursive: true });
    if (existsSync(join(fresh, DATA))) prepareData(join(fresh, DATA));
    if (existsSync(join(fresh, ACCOUNTS))) prepareAccounts(join(fresh, ACCOUNTS), join(to, ACCOUNTS));
  } catch (error) {
    rmSync(fresh, { recursive: true, force: true });
    throw error;
  }
  for (const name of stores) {
    if (existsSync(join(to, name))) renameSync(join(to, name), placeFor(aside, name));
    renameSync(join(fresh, name), join(to, name));
  }
  rmdirSync(fresh);
  return existsSync(aside) ? aside : undefined;
}

/** Marks the data as a copy, so that the functions don't send again what has left since it was made. */
function prepareData(file: string): void {
  const database = new DatabaseSync(file);
  try {
    const watch = tableIn(database, "watch");
    if (watch) database.exec(`UPDATE ${watch} SET value = json_set(value, '$.isCopy', json('true'))`);
  } finally {
    database.close();
  }
}

function prepareAccounts(file: string, replaced: string): void {
  const database = new DatabaseSync(file);
  try {
    noteOlder(database, true);
    learnSentMail(database, replaced);
    // A member who joined by one of them since the copy, and was dismissed, could join by it once more.
    database.exec("UPDATE invitation SET status = 'canceled' WHERE status = 'pending'");
  } finally {
    database.close();
  }
}

/** Names what was copied: with other settings, it may be another company's data than the member means. */
export function companiesIn(folder: string): string {
  const file = join(folder, ACCOUNTS);
  if (!existsSync(file)) return "no company";
  const database = new DatabaseSync(file, { readOnly: true });
  try {
    const rows = database.prepare("SELECT name FROM organization ORDER BY createdAt").all() as { name: string }[];
    return rows.map(({ name }) => name).join(", ") || "no company";
  } finally {
    database.close();
  }
}

/** Finds a damaged copy on the day when it is made, not when it is needed. */
export function checkStores(folder: string): void {
  for (const name of [ACCOUNTS, DATA]) {
    const file = join(folder, name);
    if (!existsSync(file)) continue;
    const database = new DatabaseSync(file, { readOnly: true });
    try {
      const { integrity_check: found } = database.prepare("PRAGMA integrity_check(1)").get() as Record<string, string>;
      if (found !== "ok") throw new Error(found);
      if (name === DATA) checkFiles(database, join(folder, FILES));
    } catch (error) {
      throw new Error(`The copy in ${folder} is damaged: ${(error as Error).message}`, { cause: error });
    } finally {
      database.close();
    }
  }
}

/** The name under which the rows of a table are stored. */
function tableIn(database: DatabaseSyncInstance, name: string): string | undefined {
  const found = database.prepare("SELECT number FROM tables WHERE name = ?").get(name) as
    | { number: number }
    | undefined;
  return found && `t${found.number}`;
}

function checkFiles(database: DatabaseSyncInstance, folder: string): void {
  const table = tableIn(database, "_storage");
  if (!table) return;
  const rows = database.prepare(`SELECT id, json_extract(value, '$.size') size FROM ${table}`);
  for (const row of rows.iterate()) {
    const { id, size } = row as { id: string; size: number };
    if (statSync(join(folder, id), { throwIfNoEntry: false })?.size !== size)
      throw new Error(`The stored file ${id} is missing or incomplete.`);
  }
}

/** A copy on a read-only disk can't have the files beside it that a database in use needs. */
function makeSingle(file: string): void {
  chmodSync(file, 0o600);
  const database = new DatabaseSync(file);
  database.exec("PRAGMA journal_mode = DELETE");
  database.close();
}

const copyAtRest =
  (from: string): CopyData =>
  async (file) =>
    copyDatabase(join(from, DATA), file);

/** Copies the database as of one moment, while other processes go on writing. */
function copyDatabase(from: string, to: string): void {
  const database = new DatabaseSync(from);
  try {
    database.exec("PRAGMA busy_timeout = 5000");
    database.prepare("VACUUM INTO ?").run(to);
    chmodSync(to, 0o600);
  } finally {
    database.close();
  }
}

function copyFiles(from: string, to: string): void {
  const source = join(from, FILES);
  if (!existsSync(source)) return;
  for (const name of readdirSync(source)) {
    const target = placeFor(to, join(FILES, name));
    // Uploads have another name until they are whole.
    if (!name.endsWith(".part") && !existsSync(target)) copyUnlessGone(join(source, name), target);
  }
}

function copyUnlessGone(from: string, to: string): void {
  try {
    copyFileSync(from, to);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ENOENT") throw error;
  }
}

function placeFor(folder: string, name: string): string {
  const path = join(folder, name);
  mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
  return path;
}
