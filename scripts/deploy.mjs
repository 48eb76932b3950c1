// `npm run deploy`: brings settings, functions and stored rows of the hosted backend to these sources (docs/server.md).
// `npm run deploy -- new-seal-key` also seals everything with a new key.
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { convexWith } from "./convex.mjs";
import { refuseRoot, setUp } from "./setup.mjs";

const NEW_KEY = "new-seal-key";
const [wish] = process.argv.slice(2);

refuseRoot();
await setUp({ browser: false });
const { build } = await import("./build.mjs");
const hosted = await import(pathToFileURL(join(await build("programs"), "node/hosted.js")).href);
try {
  if (wish && wish !== NEW_KEY) throw new Error(`"${wish}" isn't known here, only "${NEW_KEY}".`);
  await hosted.deploy(convexWith(hosted), { isSealRenewed: wish === NEW_KEY });
  if (wish) console.log("Everything is sealed with the new key.");
} catch (error) {
  console.error(error.message);
  process.exitCode = 1;
}
