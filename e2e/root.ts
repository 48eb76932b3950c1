import { existsSync } from "node:fs";
import { dirname, join } from "node:path";

/** The project's folder, from wherever a bundle with this file lies. */
let root = import.meta.dirname;
while (!existsSync(join(root, "scripts/start.mjs"))) root = dirname(root);

export { root };
