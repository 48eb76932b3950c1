import { closeSync, fsyncSync, openSync, renameSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";

// What somebody was told is done outlives a power cut, too.

/** For every database. A file that was in this mode before is otherwise synced now and then, not with each change. */
export const LASTING = "PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL;";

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
