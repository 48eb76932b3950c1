import { mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { Program } from "./program";

const program = new Program();

/** Test machines have no microphone. */
function browserWithMicrophone(): string {
  const file = join(mkdtempSync(join(tmpdir(), "velto-microphone-")), "chromium");
  const browser = process.env.CHROMIUM ?? "/usr/bin/chromium";
  writeFileSync(file, `#!/bin/sh\nexec ${browser} "$@" --use-fake-device-for-media-stream\n`, { mode: 0o755 });
  return file;
}

beforeAll(async () => {
  vi.stubEnv("CHROMIUM", browserWithMicrophone());
  await program.start();
});
afterAll(() => {
  vi.unstubAllEnvs();
  return program.remove();
});

test("a borrower is called from their loan; the floating window ends the call, and the loan remembers it", async () => {
  const workspace = await program.signIn("admin");
  await workspace.getByRole("link", { name: "Camila Ortuzar" }).first().click();
  await workspace.getByRole("button", { name: "Call primary borrower" }).click();
  await workspace.getByRole("button", { name: "Call controls for Camila Ortuzar — Connected" }).waitFor();

  const call = await program.window("call.html");
  await call.getByText("Camila Ortuzar").waitFor();
  await call.getByRole("button", { name: "Hang Up" }).click({ noWaitAfter: true });
  await workspace.getByRole("button", { name: "Call primary borrower" }).waitFor();
  await workspace.getByText("called Camila Ortuzar · now").waitFor();
  expect(await workspace.getByRole("button", { name: /^Call controls/ }).count()).toBe(0);
});
