import { DatabaseSync } from "@photostructure/sqlite";
import { expect, test, vi } from "vitest";
import { BackendRefusal } from "./backend";
import { noteDifferences } from "./differences";
import { type Change, createMirror } from "./mirror";

function openDatabase() {
  const database = new DatabaseSync(":memory:");
  database.exec(`
    CREATE TABLE user (id TEXT, name TEXT, email TEXT, image TEXT);
    CREATE TABLE organization (id TEXT, name TEXT, slug TEXT, logo TEXT, metadata TEXT);
    CREATE TABLE member (id TEXT, userId TEXT, organizationId TEXT, role TEXT);
    CREATE TABLE session (id TEXT, userId TEXT, expiresAt TEXT);
    CREATE TABLE mirror_outbox (position INTEGER PRIMARY KEY AUTOINCREMENT, kind TEXT, id TEXT);
  `);
  return database;
}

test("a change that the backend refuses holds up no other one, and is told again after a while", async () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  const database = openDatabase();
  const remove = (id: string) => database.prepare("INSERT INTO mirror_outbox (kind, id) VALUES ('member', ?)").run(id);
  let refused = "Caleb";
  const known: string[] = [];
  const mutation = async (_path: string, { changes }: { changes: Change[] }) => {
    if (changes.some(({ id }) => id === refused)) throw new BackendRefusal("Too much to change at once.");
    known.push(...changes.map(({ id }) => id));
  };
  const mirror = createMirror(database, { mutation, query: async () => ({ rows: [], next: null }) } as never);
  for (const id of ["Nora", "Caleb", "Imani", "Priya"]) remove(id);
  await mirror.drain();
  remove("Hannah");
  await mirror.drain();
  expect(known).toEqual(["Nora", "Imani", "Priya", "Hannah"]);

  refused = "";
  vi.setSystemTime(Date.now() + 120_000);
  await mirror.drain();
  expect(known.at(-1)).toBe("Caleb");
  expect(database.prepare("SELECT id FROM mirror_outbox").all()).toEqual([]);
  await mirror.close();
  database.close();
  vi.useRealTimers();
});

test("sign-ins that the backend knows otherwise are told again", async () => {
  const database = openDatabase();
  const [before, now] = ["2027-03-01T08:00:00.000Z", "2027-03-08T08:00:00.000Z"];
  const add = database.prepare("INSERT INTO session VALUES (?, 'nora', ?)");
  for (const id of ["same", "renewed", "nameless", "unknown"]) add.run(id, now);
  const rows = [
    { id: "same", userId: "nora", expiresAt: Date.parse(now) },
    { id: "renewed", userId: "nora", expiresAt: Date.parse(before) },
    { id: "nameless", userId: "", expiresAt: Date.parse(now) },
    { id: "ended", userId: "nora", expiresAt: Date.parse(now) },
  ];
  await noteDifferences(database, { query: async () => ({ rows, next: null }) } as never);
  const told = database.prepare("SELECT id FROM mirror_outbox ORDER BY id").all() as { id: string }[];
  expect(told.map(({ id }) => id)).toEqual(["ended", "nameless", "renewed", "unknown"]);
  database.close();
});
