import { copyFileSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { closeStore, openStore } from "./database";

test("a secret that was left empty is made anew, and then kept", () => {
  const folder = mkdtempSync(join(tmpdir(), "velto-web-"));
  writeFileSync(join(folder, "secret"), "");
  const [first, second] = [1, 2].map(() => {
    const { database, secret } = openStore(folder);
    database.close();
    return secret;
  });
  expect(first).toMatch(/^[\w-]{43}$/);
  expect(second).toBe(first);
  rmSync(folder, { recursive: true });
});

test("the file of accounts is whole by itself, and a damaged one is told and left alone", () => {
  const folder = mkdtempSync(join(tmpdir(), "velto-web-"));
  const store = openStore(folder);
  store.database.exec("CREATE TABLE person (name TEXT)");
  // The sign-in library keeps its statements, and with them the log beside the file.
  const reading = store.database.prepare("SELECT name FROM person");
  store.database.exec("INSERT INTO person VALUES ('Nora')");
  closeStore(store);

  const copy = join(folder, "copy");
  const file = join(copy, "accounts.sqlite");
  mkdirSync(copy);
  copyFileSync(join(folder, "accounts.sqlite"), file);
  const { database } = openStore(copy);
  expect(database.prepare("SELECT name FROM person").get()).toMatchObject({ name: "Nora" });
  database.close();

  const broken = readFileSync(file).fill(7, 0, 100);
  writeFileSync(file, broken);
  expect(() => openStore(copy)).toThrow(`The accounts in ${file} are damaged`);
  expect(readFileSync(file)).toEqual(broken);
  expect(reading).toBeDefined();
  rmSync(folder, { recursive: true });
});
