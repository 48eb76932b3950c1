import { spawn } from "node:child_process";
import { cpSync, existsSync, mkdirSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { systemCertificates } from "./certificates.mjs";
import { root } from "./setup.mjs";

const packages = join(root, "packages");
/** The sources of the functions that are live, for the way back from an update that fails. */
const deployed = join(root, "dist/deployed");

/**
 * The tool waits forever for a deployment that has gone away, and each nightly copy would add another one. A whole copy may
 * take a day: only a time without any progress ends it.
 */
const LONGEST_PAUSE_MS = 2 * 3600_000;
const LOOK_EVERY_MS = 60_000;
/** Messages that only keep a connection open are smaller. */
const PROGRESS_BYTES = 1_000_000;

const SIGNALS = ["SIGINT", "SIGTERM", "SIGHUP"];

// Once the terminal is gone, a message to it must not end what is being put right.
for (const stream of [process.stdout, process.stderr]) stream.on("error", () => {});

/** Gives `server/hosted.ts` the command line of the hosted deployment. What it says to people is shown as it comes. */
export const convexWith =
  ({ RowsRefused }) =>
  async (args, { input = "", functions = "present" } = {}) => {
    const child = spawn(process.execPath, [join(root, "node_modules/convex/bin/main.js"), ...args], {
      cwd: folderOf(functions),
      env: { ...systemCertificates.settings, ...process.env, CONVEX_DEPLOY_KEY: process.env.VELTO_ADMIN_KEY },
    });
    let output = "";
    let said = "";
    child.stdout.on("data", (chunk) => (output += chunk));
    child.stderr.on("data", (chunk) => {
      said += chunk;
      process.stderr.write(chunk);
    });
    // A command that refuses its arguments never reads its input.
    child.stdin.on("error", () => {});
    child.stdin.end(input);
    const hasStopped = endWithoutProgress(child);
    const code = await endOf(child);
    if (code === 0) {
      if (args[0] === "deploy" && functions === "present") keepDeployed();
      return output;
    }
    if (said.includes("Schema validation failed")) throw new RowsRefused("Stored rows don't fit this version.");
    const command = `convex ${args.join(" ")}`;
    throw new Error(
      hasStopped()
        ? `Nothing moved for two hours, so this was ended: ${command}. Check the connection, then try again.`
        : `This failed: ${command}`,
    );
  };

/** Whoever interrupts an update or a copy ends this step of it, not the clearing up that follows. */
export async function endOf(child) {
  const end = (signal) => child.kill(signal);
  for (const signal of SIGNALS) process.on(signal, end);
  const code = await new Promise((done) => child.once("close", done));
  for (const signal of SIGNALS) process.off(signal, end);
  return code;
}

/** Ends a program that has neither said, read nor written anything for too long. Gives whether that happened. */
export function endWithoutProgress(child, { longest = LONGEST_PAUSE_MS, every = LOOK_EVERY_MS } = {}) {
  let last = Date.now();
  let moved = bytesMoved(child.pid);
  let isEnded = false;
  const goesOn = () => (last = Date.now());
  child.stdout.on("data", goesOn);
  child.stderr.on("data", goesOn);
  const timer = setInterval(() => {
    const now = bytesMoved(child.pid);
    if (now - moved >= PROGRESS_BYTES) {
      moved = now;
      goesOn();
    }
    if (Date.now() - last < longest) return;
    isEnded = true;
    child.kill();
  }, every);
  child.once("close", () => clearInterval(timer));
  return () => isEnded;
}

/** What a process has read and written so far, files and connections alike. Only Linux tells. */
function bytesMoved(pid) {
  try {
    const counts = readFileSync(`/proc/${pid}/io`, "utf8");
    return ["rchar", "wchar"].reduce((sum, name) => sum + Number(new RegExp(`${name}: (\\d+)`).exec(counts)?.[1]), 0);
  } catch {
    return 0;
  }
}

function folderOf(functions) {
  if (functions === "unchecked") return withoutChecks();
  if (functions === "earlier") {
    if (!existsSync(deployed)) throw new Error("The sources of the earlier functions aren't here any more.");
    return join(deployed, "packages/backend");
  }
  return join(packages, "backend");
}

/** Packages of this program are found beside the kept functions, all others where these sources have them. */
function keepDeployed() {
  rmSync(deployed, { recursive: true, force: true });
  const filter = (path) => !path.endsWith("node_modules");
  cpSync(packages, join(deployed, "packages"), { recursive: true, filter });
  const links = join(deployed, "node_modules/@velto");
  mkdirSync(links, { recursive: true });
  for (const name of readdirSync(packages)) symlinkSync(join("../../packages", name), join(links, name));
}

/** The same functions, with a schema that takes rows of any shape. */
function withoutChecks() {
  const folder = join(root, "dist/unchecked");
  const place = (name) => join(folder, "convex", name);
  rmSync(folder, { recursive: true, force: true });
  cpSync(join(packages, "backend"), folder, { recursive: true, filter: (path) => !path.endsWith("node_modules") });
  cpSync(place("schema.ts"), place("checkedSchema.ts"));
  writeFileSync(
    place("schema.ts"),
    `import { defineSchema } from "convex/server";
import schema from "./checkedSchema";
export default defineSchema(schema.tables, { schemaValidation: false });
`,
  );
  return folder;
}
