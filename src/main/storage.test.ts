import { mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Effect, Exit, Scope } from "effect";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { makeStorage, type Storage } from "./storage";

let folder: string;
let key: string | null;
const get = vi.fn(async () => key);
const failures: string[] = [];

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "velto-"));
  key = null;
  get.mockClear();
  failures.length = 0;
});
afterEach(() => rm(folder, { recursive: true }));

const file = () => join(folder, "auth", "session.enc");
const run = Effect.runPromise;

/** Opens the storage as the next start of the program does. */
async function open(): Promise<Storage & { close: () => Promise<void> }> {
  const scope = Scope.makeUnsafe();
  const credentials = { get, set: async (_: string, __: string, text: string) => void (key = text) };
  const storage = await run(
    Scope.provide(
      makeStorage({
        file: file(),
        service: "test",
        keyName: "key",
        credentials,
        onWriteError: (error) => failures.push(error.message),
      }),
      scope,
    ),
  );
  return { ...storage, close: () => run(Scope.close(scope, Exit.void)) };
}

test("keeps values over a restart, encrypted, in one write for ten changes", async () => {
  const first = await open();
  expect(() => first.setItem("a", 1)).toThrow("Secure storage is not loaded yet.");
  await Promise.all([run(first.load), run(first.load)]);
  expect(get).toHaveBeenCalledTimes(1);
  expect(await readdir(folder)).toEqual([]);

  for (let count = 0; count < 10; count += 1) first.setItem("cookie", `secret ${count}`);
  first.setItem("gone", 1);
  first.setItem("gone", null);
  await run(first.flush);
  const text = await readFile(file(), "utf8");
  expect(text).toMatch(/^\{"data":"[^"]+","iv":"[^"]{16}","tag":"[^"]{24}","v":1\}$/);
  expect(await readdir(join(folder, "auth"))).toEqual(["session.enc"]);
  first.setItem("late", true);
  await first.close();

  const second = await open();
  await run(second.load);
  expect(["cookie", "late", "gone"].map(second.getItem)).toEqual(["secret 9", true, null]);
});

test.each<[string, (text: string) => string]>([
  ["a changed byte", (text) => text.replace(/"data":"(.)/, (_, first) => `"data":"${first === "A" ? "B" : "A"}`)],
  ["a shortened tag", (text) => text.replace(/("tag":")(.{8})[^"]*/, "$1$2")],
  ["another version", (text) => text.replace('"v":1', '"v":2')],
  ["no JSON", () => "{"],
])("%s means an empty store, not a failure", async (_, damage) => {
  const first = await open();
  await run(first.load);
  first.setItem("cookie", "secret");
  await first.close();
  await writeFile(file(), damage(await readFile(file(), "utf8")));
  const second = await open();
  await run(second.load);
  expect(second.getItem("cookie")).toBeNull();
  expect(await readdir(join(folder, "auth"))).toEqual([]);
});

test("a store that can't be unlocked keeps the file and can be tried again", async () => {
  const first = await open();
  await run(first.load);
  first.setItem("cookie", "secret");
  await first.close();
  const second = await open();
  get.mockRejectedValueOnce(new Error("locked"));
  await expect(run(second.load)).rejects.toMatchObject({ reason: "KeyUnavailable" });
  await run(second.load);
  expect(second.getItem("cookie")).toBe("secret");
});

test("a failed write is reported once and doesn't hold anyone up", async () => {
  const storage = await open();
  await run(storage.load);
  await writeFile(join(folder, "auth"), "in the way");
  storage.setItem("cookie", "secret");
  await run(storage.flush);
  expect(failures).toEqual(["Velto couldn't save its session file."]);
  storage.setItem("loop", { toJSON: () => BigInt(1) });
  await storage.close();
  expect(failures.at(-1)).toBe("Velto couldn't encode its session.");
});
