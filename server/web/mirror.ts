import type { DatabaseSyncInstance } from "@photostructure/sqlite";
import type { Backend } from "./backend";
import { outsideTransactions } from "./database";

type Kind = "user" | "organization" | "member" | "session";
type Entry = { position: number; kind: Kind; id: string };
export type Change = { table: Kind; id: string; row: Record<string, string> | null };

export type Mirror = {
  /** Hands every change made so far to the backend. Fails when the backend does. */
  drain(): Promise<void>;
  /** The same before an answer goes out, but an absent backend keeps nobody waiting twice. */
  settle(): Promise<void>;
  close(): Promise<void>;
};

const BATCH = 500;
const RETRY_MS = 2_000;

const columns: Record<Kind, string> = {
  user: "name, email, image",
  organization: "name, slug, logo",
  member: "userId, organizationId, role",
  session: "expiresAt",
};

/** Keeps the backend's people, organisations and memberships equal to those of this service. */
export function createMirror(database: DatabaseSyncInstance, backend: Backend): Mirror {
  let queue: Promise<void> = Promise.resolve();
  let behind = false;

  const drain = () => {
    const turn = queue.then(() => sendChanges(database, backend));
    queue = turn.then(succeeded, failed);
    return turn;
  };
  const succeeded = () => {
    if (behind) console.error("The backend knows all members again.");
    behind = false;
  };
  const failed = (error: Error) => {
    // The first line only: the rest may quote people's data.
    const reason = error.message.split("\n")[0];
    if (!behind) console.error(`Changes of members wait for the backend (${reason}).`);
    behind = true;
  };
  const settle = () => (behind ? Promise.resolve() : drain().catch(() => undefined));

  const timer = setInterval(() => behind && void drain().catch(() => undefined), RETRY_MS);
  return {
    drain,
    settle,
    close: () => {
      clearInterval(timer);
      return queue;
    },
  };
}

async function sendChanges(database: DatabaseSyncInstance, backend: Backend): Promise<void> {
  const next = database.prepare("SELECT position, kind, id FROM mirror_outbox ORDER BY position LIMIT ?");
  const done = database.prepare("DELETE FROM mirror_outbox WHERE position <= ?");
  for (;;) {
    await outsideTransactions(database);
    const entries = next.all(BATCH) as Entry[];
    const last = entries.at(-1);
    if (!last) return;
    await backend.mutation("mirror:apply", { changes: currentRows(database, entries) });
    await outsideTransactions(database);
    done.run(last.position);
  }
}

/** Sends what a row holds now, however often it changed; memberships come after whom and what they join. */
function currentRows(database: DatabaseSyncInstance, entries: Entry[]): Change[] {
  return (Object.keys(columns) as Kind[]).flatMap((table) => {
    const read = database.prepare(`SELECT ${columns[table]} FROM "${table}" WHERE id = ?`);
    const ids = new Set(entries.filter(({ kind }) => kind === table).map(({ id }) => id));
    return [...ids].map((id) => ({ table, id, row: present(read.get(id)) }));
  });
}

function present(row: unknown): Record<string, string> | null {
  if (!row) return null;
  return Object.fromEntries(
    Object.entries(row as Record<string, string | null>).filter(([, value]) => value !== null),
  ) as Record<string, string>;
}
