import { closeSync, fsyncSync, openSync, renameSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import type { DatabaseSyncInstance } from "@photostructure/sqlite";

// What somebody was told is done outlives a power cut, too.

/** For every database: each change has reached the disk before its answer. */
export function makeLasting(database: DatabaseSyncInstance): void {
  try {
    database.exec("PRAGMA journal_mode = WAL");
  } catch (error) {
    // Changing to the faster way of writing needs some room. On a full disk the other one still lets everybody read.
    if ((error as { sqliteCodeName?: string }).sqliteCodeName !== "SQLITE_FULL") throw error;
  }
  // Said each time: a file that was written in this way before would be synced now and then only.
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

/** The file has the whole text, or what it held before. Nobody but its owner can read it. */
export function writeLasting(file: string, text: string): void {
  writeFileSync(`${file}.new`, text, { mode: 0o600, flush: true });
  renameSync(`${file}.new`, file);
  syncFolder(dirname(file));
}
