import { setTimeout } from "node:timers/promises";
import type { DatabaseSyncInstance } from "@photostructure/sqlite";
import { addMember, createOrganization, createPerson, randomPassword, setPassword, type Account } from "./accounts";
import type { Auth } from "./auth";
import type { Backend } from "./backend";
import { outsideTransactions } from "./database";
import type { Mirror } from "./mirror";
import { nora, priya } from "./portraits";
import type { OrganizationRole } from "@velto/definitions/organization-roles";

const RETRY_MS = 1_000;

export type DemoSize = "demo" | "large" | "empty";

type Member = {
  name: string;
  role: OrganizationRole;
  /** Without it the person gets an address made of the name, at which no mail arrives. */
  email?: string;
  image?: string;
  signsIn?: boolean;
  left?: boolean;
};

/**
 * The administrator's own company, in place of the invented one. Its loans are numbered by its name from the first one
 * on.
 */
export type OwnCompany = { name?: string | undefined; admin?: { name: string; email: string } | undefined };

const admin: Member = { name: "Nora Castellan", role: "admin", image: nora, signsIn: true };

const team: Member[] = [
  admin,
  { name: "Tobias Renquist", role: "owner" },
  { name: "Imani Dufresne", role: "manager", signsIn: true },
  { name: "Caleb Ostrander", role: "loan_officer", signsIn: true },
  { name: "Priya Vellanki", role: "loan_officer", image: priya },
  { name: "Marisol Quintavela", role: "loan_officer" },
  { name: "Hannah Brightwater", role: "processor", signsIn: true },
  { name: "Felix Adeyemi-Strand", role: "underwriter" },
  { name: "Jordan Pell", role: "borrower" },
  { name: "Owen Thackeray", role: "loan_officer", left: true },
];

/** They carry the ten thousand further loans of the large demo. */
const furtherOfficers: Member[] = [
  "Adrian Falkenrath",
  "Bettina Corvallis",
  "Cyrus Halloran",
  "Daphne Oduya",
  "Emmett Salvatierra",
  "Freya Lindgrove",
  "Gabriel Montrose",
  "Helena Iwasaki",
  "Isidro Pembroke",
  "Juliana Westerhout",
  "Kofi Ballantyne",
  "Leonie Marchetti",
].map((name) => ({ name, role: "loan_officer" }));

const membersOf = (size: DemoSize, own: OwnCompany): Member[] => {
  if (size === "empty") return [own.admin ? { ...own.admin, role: "admin", signsIn: true } : admin];
  return size === "large" ? [...team, ...furtherOfficers] : team;
};

const slugOf = (name: string) => name.toLowerCase().replaceAll(/[^\p{L}\p{N}]+/gu, "-");

/**
 * Makes the first organisation and its people, and tells their new passwords: they are stored nowhere. Until
 * `forgetUnseen` they count as unseen.
 */
export async function createDemoAccounts(
  auth: Auth,
  database: DatabaseSyncInstance,
  size: DemoSize,
  own: OwnCompany = {},
): Promise<Account[]> {
  const company =
    size === "empty" && own.name
      ? { name: own.name, slug: slugOf(own.name) }
      : { name: "Tallowbridge Home Loans", slug: "tallowbridge" };
  const organizationId = await createOrganization(auth, company);
  const accounts: Account[] = [];
  const left: string[] = [];
  for (const { name, role, image, signsIn, left: hasLeft, ...person } of membersOf(size, own)) {
    const email = person.email ?? `${name.split(" ")[0]!.toLowerCase()}@tallowbridge.example`;
    const password = signsIn ? randomPassword() : undefined;
    const userId = await createPerson(auth, { name, email, image }, password);
    const memberId = await addMember(auth, { userId, organizationId, role });
    if (password) {
      accounts.push({ name, email, role, password });
      database.prepare("INSERT INTO unseen_account (userId, role) VALUES (?, ?)").run(userId, role);
    }
    if (hasLeft) left.push(memberId);
    if (name === admin.name && size !== "empty") {
      const second = await createOrganization(auth, { name: "Osprey Hollow Lending", slug: "osprey-hollow" });
      await addMember(auth, { userId, organizationId: second, role });
    }
  }
  database
    .prepare("INSERT INTO demo_task (organizationId, size, leftMemberIds) VALUES (?, ?, ?)")
    .run(organizationId, size, JSON.stringify(left));
  return accounts;
}

export function installDemoTables(database: DatabaseSyncInstance): void {
  database.exec(`
    CREATE TABLE IF NOT EXISTS demo_task (organizationId TEXT NOT NULL, size TEXT NOT NULL, leftMemberIds TEXT NOT NULL);
    CREATE TABLE IF NOT EXISTS unseen_account (userId TEXT NOT NULL, role TEXT NOT NULL);
  `);
  // Earlier versions forgot which organisation was the demo once it was filled.
  database.exec(`INSERT INTO demo_task
    SELECT id, CASE WHEN (SELECT COUNT(*) FROM member WHERE organizationId = organization.id) = 1 THEN 'empty' ELSE 'demo' END, '[]'
    FROM organization WHERE slug = 'tallowbridge' AND NOT EXISTS (SELECT 1 FROM demo_task)`);
}

/** A start that ended too early has shown the passwords to no person, and would lock everybody out: makes new ones. */
export async function renewUnseen(auth: Auth, database: DatabaseSyncInstance): Promise<Account[]> {
  const rows = database
    .prepare(
      "SELECT user.id, name, email, role FROM unseen_account JOIN user ON user.id = userId ORDER BY unseen_account.rowid",
    )
    .all() as (Omit<Account, "password"> & { id: string })[];
  const accounts: Account[] = [];
  for (const { id, ...account } of rows) {
    const password = randomPassword();
    await setPassword(auth, id, password);
    accounts.push({ ...account, password });
  }
  return accounts;
}

export async function forgetUnseen(database: DatabaseSyncInstance): Promise<void> {
  await outsideTransactions(database);
  database.exec("DELETE FROM unseen_account");
}

type Services = { database: DatabaseSyncInstance; mirror: Mirror; backend: Backend; stop: AbortSignal };

/**
 * Gives the demo organisation the data that it hasn't got yet, at every start: each version brings more. Waits for a
 * backend that isn't there yet.
 */
export async function createDemoData({ database, mirror, backend, stop }: Services): Promise<void> {
  const task = database.prepare("SELECT * FROM demo_task").get() as
    | { organizationId: string; size: string; leftMemberIds: string }
    | undefined;
  if (!task) return;
  // Former members must have been members first: old loans still name them as their officer.
  while (
    !(await mirror.drain().then(
      () => true,
      () => false,
    ))
  )
    await setTimeout(RETRY_MS, undefined, { signal: stop });
  const leave = database.prepare("DELETE FROM member WHERE id = ?");
  await outsideTransactions(database);
  for (const id of JSON.parse(task.leftMemberIds) as string[]) leave.run(id);
  await mirror.drain();
  await backend.action("demo:create", { organizationAuthId: task.organizationId, size: task.size });
}
