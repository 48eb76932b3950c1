import { holdsRight } from "@velto/definitions/rights";
import type { DatabaseSyncInstance } from "@photostructure/sqlite";
import type { Backend } from "./backend";
import { areOlder, noteOlder, outsideTransactions } from "./database";

/** As `mirror:members` and `mirror:sessions` of the backend give them. */
type KnownMember = { id?: string; userId: string; email: string; role: string; isRemoved: boolean };
type Page<Row> = { rows: Row[]; next: string | null };
type KnownSession = { id: string; userId: string; expiresAt: number };
type OwnSession = { id: string; userId: string; expiresAt: string };
type OwnMember = { id: string; userId: string; email: string; role: string };

/**
 * Either side may have been restored from a copy. Rows that the backend has in another state are sent once more, in the
 * ordinary way. Memberships that have ended there are an exception: none begins again under its old id, so these
 * accounts are the older side, and would let a dismissed member in.
 */
export async function noteDifferences(database: DatabaseSyncInstance, backend: Backend): Promise<void> {
  // What the backend has refused waits there already.
  const tell = database.prepare(`INSERT INTO mirror_outbox (kind, id) SELECT ?1, ?2
    WHERE NOT EXISTS (SELECT 1 FROM mirror_outbox WHERE kind = ?1 AND id = ?2)`);
  const hasUser = database.prepare("SELECT 1 FROM user WHERE id = ?");
  const membersOf = database.prepare(
    "SELECT member.id, userId, email, role FROM member JOIN user ON user.id = userId WHERE organizationId = ?",
  );
  for (const { id: organizationId } of database.prepare("SELECT id FROM organization").all() as { id: string }[]) {
    const known = await readAll<KnownMember>(backend, "mirror:members", { organizationId });
    await outsideTransactions(database);
    const own = membersOf.all(organizationId) as OwnMember[];
    if (!known) tell.run("organization", organizationId);
    const knownById = new Map(known?.map((member) => [member.id, member]));
    if (areOlder(database)) takeRoles(database, own, knownById);
    for (const member of own) {
      const there = knownById.get(member.id);
      if (there?.isRemoved && endMembership(database, member.id)) continue;
      if (there && !there.isRemoved && isSame(member, there)) continue;
      tell.run("user", member.userId);
      tell.run("member", member.id);
    }
    const ownIds = new Set(own.map(({ id }) => id));
    for (const { id, userId, isRemoved } of known ?? []) {
      if (isRemoved || (id && ownIds.has(id))) continue;
      if (!hasUser.get(userId)) tell.run("user", userId);
      if (id) tell.run("member", id);
    }
  }
  const open = await readAll<KnownSession>(backend, "mirror:sessions", {});
  await outsideTransactions(database);
  const own = database.prepare("SELECT id, userId, expiresAt FROM session").all() as OwnSession[];
  // A session that was renewed since has long run out in an older copy, and one of an earlier version names no member.
  const there = new Map(open?.map(({ id, userId, expiresAt }) => [id, `${userId} ${expiresAt}`]));
  const here = new Map(own.map(({ id, userId, expiresAt }) => [id, `${userId} ${Date.parse(expiresAt)}`]));
  // After a password change since the copy, the sessions that it ended stay ended.
  const end = database.prepare("DELETE FROM session WHERE id = ?");
  for (const id of new Set([...here.keys(), ...there.keys()]))
    if (areOlder(database) && open && !there.has(id)) end.run(id);
    else if (here.get(id) !== there.get(id)) tell.run("session", id);
  if (areOlder(database)) noteOlder(database, false);
}

const isSame = (own: OwnMember, { userId, email, role }: KnownMember) =>
  own.userId === userId && own.email === email && own.role === role;

/** An administrator on the day of the copy may have lost that role since. */
function takeRoles(
  database: DatabaseSyncInstance,
  own: OwnMember[],
  known: Map<string | undefined, KnownMember>,
): void {
  const active = own.filter(({ id }) => known.get(id)?.isRemoved === false);
  // Those of today may have lost their accounts.
  if (!active.some(({ id }) => holdsRight(known.get(id)!.role, "admin"))) return;
  const change = database.prepare("UPDATE member SET role = ? WHERE id = ?");
  for (const member of active) {
    const { role } = known.get(member.id)!;
    if (member.role !== role) change.run(role, member.id);
    member.role = role;
  }
}

/** An organisation keeps its last administrator in any case: no other member could let the others in again. */
function endMembership(database: DatabaseSyncInstance, id: string): boolean {
  const end = database.prepare(`DELETE FROM member WHERE id = ? AND EXISTS (
    SELECT 1 FROM member other
      WHERE other.organizationId = member.organizationId AND other.id <> member.id AND other.role IN ('owner', 'admin')
  )`);
  return end.run(id).changes === 1;
}

/** Null when the backend doesn't know what is asked for. */
async function readAll<Row>(backend: Backend, path: string, args: object): Promise<Row[] | null> {
  const rows: Row[] = [];
  for (let cursor: string | null = null; ;) {
    const page = (await backend.query(path, { ...args, cursor })) as Page<Row> | null;
    if (!page) return null;
    rows.push(...page.rows);
    if (page.next === null) return rows;
    cursor = page.next;
  }
}
