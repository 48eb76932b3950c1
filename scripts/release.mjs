import { createHash } from "node:crypto";
import { readdirSync, readFileSync } from "node:fs";
import { join, resolve } from "node:path";

const functions = resolve(import.meta.dirname, "../packages/backend/convex");

/** Names the backend's functions as they are in these sources, so that a window can tell that the company's are others. */
export function release() {
  const hash = createHash("sha256");
  for (const file of readdirSync(functions, { recursive: true }).map(String).toSorted())
    if (/(?<!\.test)\.ts$/.test(file) && !file.startsWith("_generated"))
      // Some checkouts have other line ends.
      hash.update(readFileSync(join(functions, file), "utf8").replaceAll("\r\n", "\n"));
  return hash.digest("hex").slice(0, 12);
}
