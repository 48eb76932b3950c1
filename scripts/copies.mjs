// `npm run backup -- FOLDER` copies all data of the company, also while Velto runs; `npm run restore -- FOLDER` brings such
// a copy back, `npm run restore -- FOLDER web` or `… deployment` only the accounts or the data.
import { join, resolve } from "node:path";
import { pathToFileURL } from "node:url";
import { root, setUp } from "./setup.mjs";

const [command, named, store] = process.argv.slice(2);
if (!named) stop(`Name the folder of the copy: npm run ${command} -- /backups/2027-03-01`);
const data = resolve(root, process.env.VELTO_DATA ?? ".velto");
const copy = resolve(process.env.INIT_CWD ?? ".", named);
const lock = join(data, "lock");

await setUp({ browser: false });
const { build } = await import("./build.mjs");
const built = await build("programs");
const load = (name) => import(pathToFileURL(join(built, `node/${name}.js`)).href);
const [{ takeLock }, { bringBack, copyStores }] = [await load("lock"), await load("copies")];

try {
  // Whoever starts Velto meanwhile waits for the end.
  const holder = await takeLock(lock, "", () => new Promise(() => {}));
  if (command === "restore") {
    if (holder !== null) stop(`Velto is running with ${data}. End it first.`);
    const aside = bringBack(copy, data, new Date(), store);
    console.log(`Brought back to ${data}.${aside ? ` What was there is in ${aside}.` : ""}`);
  } else {
    await copyStores(data, copy, holder ? copyRunning : undefined);
    console.log(`Copied to ${copy}, and checked.`);
  }
  process.exit();
} catch (error) {
  stop(error.message);
}

/** A web service alone says nothing, and leaves the data to us. A running backend keeps everybody else from its data. */
async function copyRunning(file) {
  const refusal = await takeLock(lock, `copy ${file}`, () => "");
  if (refusal) throw new Error(refusal);
}

function stop(message) {
  console.error(message);
  process.exit(1);
}
