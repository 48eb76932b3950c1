import { spawn } from "node:child_process";
import { once } from "node:events";
import { expect, test } from "vitest";
import { endWithoutProgress } from "./convex.mjs";

test.each([
  ["setInterval(() => {}, 1000)", 0, true],
  ["process.stdout.write('done')", 60_000, false],
])("a command that hangs is ended, another one isn't: %s", async (code, longest, isEnded) => {
  const child = spawn(process.execPath, ["-e", code]);
  const hasStopped = endWithoutProgress(child, { longest, every: 10 });
  await once(child, "close");
  expect(hasStopped()).toBe(isEnded);
});
