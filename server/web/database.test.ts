import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { openStore } from "./database";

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
