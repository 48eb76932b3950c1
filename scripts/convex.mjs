import { spawn } from "node:child_process";
import { cpSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { systemCertificates } from "./certificates.mjs";
import { root } from "./setup.mjs";

const functions = join(root, "packages/backend");
/** The tool waits forever for a deployment that has gone away, and each nightly copy would add another one. */
const LONGEST_MS = 2 * 3600_000;

/** Gives `server/hosted.ts` the command line of the hosted deployment. What it says to people is shown as it comes. */
export const convexWith =
  ({ RowsRefused }) =>
  async (args, { input = "", uncheckedRows = false } = {}) => {
    const child = spawn(process.execPath, [join(root, "node_modules/convex/bin/main.js"), ...args], {
      cwd: uncheckedRows ? withoutChecks() : functions,
      env: { ...systemCertificates.settings, ...process.env, CONVEX_DEPLOY_KEY: process.env.VELTO_ADMIN_KEY },
      timeout: LONGEST_MS,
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
    const code = await new Promise((done) => child.once("close", done));
    if (code === 0) return output;
    if (said.includes("Schema validation failed")) throw new RowsRefused("Stored rows don't fit this version.");
    throw new Error(`This failed: convex ${args.join(" ")}`);
  };

/** The same functions, with a schema that takes rows of any shape. */
function withoutChecks() {
  const folder = join(root, "dist/unchecked");
  const place = (name) => join(folder, "convex", name);
  rmSync(folder, { recursive: true, force: true });
  cpSync(functions, folder, { recursive: true, filter: (path) => !path.endsWith("node_modules") });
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
