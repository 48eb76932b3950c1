// `npm run deploy`: brings settings, functions and stored rows of the hosted backend to these sources (docs/server.md).
// `npm run deploy -- --new-seal-key` also seals everything with a new key.
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { convexWith } from "./convex.mjs";
import { refuseRoot, setUp } from "./setup.mjs";

refuseRoot();
await setUp({ browser: false });
const { build } = await import("./build.mjs");
const hosted = await import(pathToFileURL(join(await build("programs"), "node/hosted.js")).href);
try {
  await hosted.deploy(convexWith(hosted), { isSealRenewed: process.argv.includes("--new-seal-key") });
} catch (error) {
  console.error(error.message);
  process.exitCode = 1;
}
