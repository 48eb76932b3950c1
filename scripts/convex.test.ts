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

test("an interrupted step is followed by its clearing up", async () => {
  const code = `
    import { spawn } from "node:child_process";
    import { endOf } from "./scripts/convex.mjs";
    const step = spawn(process.execPath, ["-e", "console.log('begun'); setInterval(() => {}, 1000)"], { stdio: "inherit" });
    await endOf(step);
    console.log("cleared up");`;
  const update = spawn(process.execPath, ["--input-type=module", "-e", code], { stdio: ["ignore", "pipe", "inherit"] });
  let said = "";
  update.stdout.on("data", (chunk: Buffer) => {
    said += chunk.toString();
    if (said === "begun\n") update.kill("SIGHUP");
  });
  await once(update, "close");
  expect(said).toBe("begun\ncleared up\n");
});
