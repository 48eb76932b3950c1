import type { DatabaseSyncInstance } from "@photostructure/sqlite";
import { type Backend, BackendRefusal } from "./backend";
import { outsideTransactions } from "./database";
import { noteDifferences } from "./differences";

type Kind = "user" | "organization" | "member" | "session";
type Entry = { position: number; kind: Kind; id: string };
export type Change = { table: Kind; id: string; row: Record<string, string> | null };

export type SignIn = { sessionId: string; userId: string; organizationId?: string | undefined };

export type Mirror = {
  /** Hands every change made so far to the backend. Fails when the backend does. */
  drain(): Promise<void>;
  /** The same before an answer is sent, but an absent backend delays only the first one. */
  settle(): Promise<void>;
  /**
   * Makes sure that the backend knows a sign-in. A backend that was restored from a copy is told what it has missed.
   */
  tellSession(signIn: SignIn): Promise<void>;
  close(): Promise<void>;
};

const BATCH = 500;
const RETRY_MS = 2_000;
const RETRY_REFUSED_MS = 60_000;
/** A backend that was restored from a copy must soon stop letting in members who were dismissed since. */
const COMPARE_MS = 10 * 60_000;

const columns: Record<Kind, string> = {
  user: "name, email, image",
  // What the dialog for a new organisation asks for besides its name.
  organization:
    "name, slug, logo, CASE WHEN json_valid(metadata) THEN CAST(json_extract(metadata, '$.companyDomain') AS TEXT) END companyDomain",
  member: "userId, organizationId, role",
  session: "userId, expiresAt",
};

/** Keeps the backend's people, organisations and memberships equal to those of this service. */
export function createMirror(database: DatabaseSyncInstance, backend: Backend): Mirror {
  let queue: Promise<void> = Promise.resolve();
  let behind = false;
  let comparedAt = -Infinity;
  const isToCompare = () => Math.abs(Date.now() - comparedAt) >= COMPARE_MS;
  const tell = teller(backend);

  const send = async () => {
    await sendChanges(database, tell);
    if (!isToCompare()) return;
    await noteDifferences(database, backend).catch((error: Error) => {
      // An older backend doesn't know this query, and still has to be told of changes.
      if (!(error instanceof BackendRefusal)) throw error;
      console.error(`The accounts couldn't be compared with the backend (${reasonOf(error)}).`);
    });
    comparedAt = Date.now();
    await sendChanges(database, tell);
  };
  const drain = () => {
    const turn = queue.then(send);
    queue = turn.then(succeeded, failed);
    return turn;
  };
  const succeeded = () => {
    if (behind) console.error("The backend knows all members again.");
    behind = false;
  };
  const failed = (error: Error) => {
    if (!behind) console.error(`Changes of members wait for the backend (${reasonOf(error)}).`);
    behind = true;
  };
  const settle = () => (behind ? Promise.resolve() : drain().catch(() => undefined));

  const timer = setInterval(
    () => (behind || tell.owes() || isToCompare()) && void drain().catch(() => undefined),
    RETRY_MS,
  );
  const tellSession = async (signIn: SignIn) => {
    await settle();
    if (behind || (await backend.query("mirror:knowsSession", signIn))) return;
    console.error("The backend doesn't know who signs in, and is compared with the accounts.");
    comparedAt = -Infinity;
    await settle();
  };
  return {
    drain,
    settle,
    tellSession: (signIn) => tellSession(signIn).catch(failed),
    close: () => {
      clearInterval(timer);
      return queue;
    },
  };
}

/** The first line only: the rest may quote people's data. */
const reasonOf = (error: Error) => error.message.split("\n")[0];

const nameOf = ({ table, id }: Pick<Change, "table" | "id">) => `${table} ${id}`;

/**
 * One member's change mustn't keep those of all others from the backend: a refused change is set aside, and sent again
 * later. Only people and organisations have to arrive before the rows that refer to them.
 */
function teller(backend: Backend) {
  const refused = new Map<string, number>();
  const isDue = (at: number) => Math.abs(Date.now() - at) >= RETRY_REFUSED_MS;
  const tell = async (changes: Change[]): Promise<void> => {
    if (changes.length === 0) return;
    try {
      await backend.mutation("mirror:apply", { changes });
      for (const change of changes) refused.delete(nameOf(change));
    } catch (error) {
      if (!(error instanceof BackendRefusal)) throw error;
      const half = changes.length >> 1;
      if (half > 0) {
        await tell(changes.slice(0, half));
        return tell(changes.slice(half));
      }
      const [change] = changes as [Change];
      if (change.table === "user" || change.table === "organization") throw error;
      const name = nameOf(change);
      if (!refused.has(name)) console.error(`The backend refuses a change (${name}): ${reasonOf(error)}`);
      refused.set(name, Date.now());
    }
  };
  return {
    /** Gives the names of those that wait. */
    changes: async (changes: Change[]): Promise<string[]> => {
      await tell(changes.filter((change) => isDue(refused.get(nameOf(change)) ?? -Infinity)));
      return changes.map(nameOf).filter((name) => refused.has(name));
    },
    owes: () => [...refused.values()].some(isDue),
  };
}

async function sendChanges(database: DatabaseSyncInstance, tell: ReturnType<typeof teller>): Promise<void> {
  const next = database.prepare(
    "SELECT position, kind, id FROM mirror_outbox WHERE position > ? ORDER BY position LIMIT ?",
  );
  const done = database.prepare(
    "DELETE FROM mirror_outbox WHERE position > ? AND position <= ? AND kind || ' ' || id NOT IN (SELECT value FROM json_each(?))",
  );
  for (let after = 0; ;) {
    await outsideTransactions(database);
    const entries = next.all(after, BATCH) as Entry[];
    const last = entries.at(-1);
    if (!last) return;
    const waiting = await tell.changes(currentRows(database, entries));
    await outsideTransactions(database);
    done.run(after, last.position, JSON.stringify(waiting));
    after = last.position;
  }
}

/** Sends a row as it is now, however often it has changed; memberships come after their people and organisations. */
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
