import { closeSync, fsyncSync, openSync, renameSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import type { DatabaseSyncInstance } from "@photostructure/sqlite";

// Changes that a member was told are done have to survive a power cut.

/** For every database: each change has reached the disk before its answer. */
export function makeLasting(database: DatabaseSyncInstance): void {
  try {
    database.exec("PRAGMA journal_mode = WAL");
  } catch (error) {
    // Changing to the faster way of writing needs some room. On a full disk the other one still lets everybody read.
    if ((error as { sqliteCodeName?: string }).sqliteCodeName !== "SQLITE_FULL") throw error;
  }
  // Set at each start: a database that was opened in the faster mode before would otherwise be synced only now and
  // then.
  database.exec("PRAGMA synchronous = FULL");
}

/** A new name in a folder lasts only once the folder itself has reached the disk, whatever its file did before. */
export function syncFolder(folder: string): void {
  // Windows opens no folders.
  if (process.platform === "win32") return;
  const handle = openSync(folder, "r");
  try {
    fsyncSync(handle);
  } finally {
    closeSync(handle);
  }
}

/** After a power cut the file holds either the whole new text or the old one. Only its owner can read it. */
export function writeLasting(file: string, text: string): void {
  writeFileSync(`${file}.new`, text, { mode: 0o600, flush: true });
  renameSync(`${file}.new`, file);
  syncFolder(dirname(file));
}
