// `npm run deploy`: brings settings, functions and stored rows of the hosted backend to these sources (docs/server.md).
// `npm run deploy -- new-seal-key` also seals everything with a new key, `npm run deploy -- FILE` adds settings from a copy.
import { join, resolve } from "node:path";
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
  const isSealRenewed = wish === NEW_KEY;
  const before = wish && !isSealRenewed ? hosted.readSettings(resolve(process.env.INIT_CWD ?? ".", wish)) : {};
  await hosted.deploy(convexWith(hosted), { isSealRenewed, before });
  if (isSealRenewed) console.log("Everything is sealed with the new key.");
} catch (error) {
  console.error(error.message);
  process.exitCode = 1;
}
