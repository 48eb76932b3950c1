import type { DatabaseSyncInstance } from "@photostructure/sqlite";

// Which letters have left, each by its id. The row without one tells since when all of them stand here. One whose time is 0 was
// begun, and perhaps never ended: the program may have been cut off in between.

/** Longer than copies are kept. */
const REMEMBERED_MS = 90 * 24 * 60 * 60_000;

const create = (database: DatabaseSyncInstance) =>
  database.exec("CREATE TABLE IF NOT EXISTS sent_mail (id TEXT PRIMARY KEY, sentAt INTEGER NOT NULL)");

export function openSentMail(database: DatabaseSyncInstance) {
  create(database);
  try {
    const [now, oldest] = [Date.now(), Date.now() - REMEMBERED_MS];
    database
      .prepare("INSERT OR IGNORE INTO sent_mail SELECT '', coalesce(min(nullif(sentAt, 0)), ?) FROM sent_mail")
      .run(now);
    database.prepare("UPDATE sent_mail SET sentAt = ?1 WHERE id = '' AND sentAt < ?1").run(oldest);
    database.prepare("DELETE FROM sent_mail WHERE sentAt > 0 AND sentAt < ?").run(oldest);
  } catch (error) {
    // A full disk mustn't keep members from signing in.
    console.error("Old letters couldn't be forgotten:", (error as Error).message);
  }
  const find = database.prepare("SELECT sentAt FROM sent_mail WHERE id = ?");
  const write = database.prepare("INSERT OR REPLACE INTO sent_mail (id, sentAt) VALUES (?, ?)");
  const remove = database.prepare("DELETE FROM sent_mail WHERE id = ?");
  const sentAt = (id: string) => find.get(id)?.sentAt as number | undefined;
  return {
    has: (id: string) => Boolean(sentAt(id)),
    wasBegun: (id: string) => sentAt(id) === 0,
    /** Whether a letter that isn't here can't have left since that time. */
    isCompleteSince: (time: number) => (sentAt("") ?? Infinity) <= time,
    begin: (id: string) => write.run(id, 0),
    end: (id: string, hasLeft: boolean) => (hasLeft ? write.run(id, Date.now()) : remove.run(id)),
  };
}

/** Accounts that were brought back from a copy learn what has left since from those that they replace, if these can be read. */
export function learnSentMail(database: DatabaseSyncInstance, replaced: string): void {
  create(database);
  database.prepare("INSERT OR REPLACE INTO sent_mail VALUES ('', ?)").run(Date.now());
  try {
    database.prepare("ATTACH ? AS replaced").run(replaced);
    database.exec("INSERT OR REPLACE INTO sent_mail SELECT id, sentAt FROM replaced.sent_mail");
  } catch {
    // The fate of letters from that time will be left to the members who wrote them.
  }
}
