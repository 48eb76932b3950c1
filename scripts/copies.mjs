// `npm run backup -- FOLDER` copies all data of the company, also while Velto runs; `npm run restore -- FOLDER` brings such
// a copy back, `npm run restore -- FOLDER web` or `… deployment` only the accounts or the data. Beside a hosted backend,
// these are its data.
import { existsSync, mkdirSync, writeFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { pathToFileURL } from "node:url";
import { convexWith } from "./convex.mjs";
import { refuseRoot, root, setUp } from "./setup.mjs";

const [command, named, store] = process.argv.slice(2);
if (!named) stop(`Name the folder of the copy: npm run ${command} -- /backups/2027-03-01`);
if (store && store !== "web" && store !== "deployment") stop(`Only "web" or "deployment" can come back alone.`);
const data = resolve(root, process.env.VELTO_DATA ?? ".velto");
const copy = resolve(process.env.INIT_CWD ?? ".", named);
const lock = join(data, "lock");

refuseRoot();
await setUp({ browser: false });
const { build } = await import("./build.mjs");
const built = await build("programs");
const load = (name) => import(pathToFileURL(join(built, `node/${name}.js`)).href);
const [{ takeLock }, copies, hosted] = [await load("lock"), await load("copies"), await load("hosted")];
const convex = process.env.VELTO_ADMIN_KEY && convexWith(hosted);

try {
  // A new machine has none yet.
  mkdirSync(data, { recursive: true, mode: 0o700 });
  // Holds the lock, so that a Velto started meanwhile waits until its data is copied.
  const copied = new AbortController();
  const holder = await takeLock(lock, "", () => new Promise(() => {}), { release: copied.signal });
  if (command === "restore") {
    if (holder !== null) stop(`Velto is running with ${data}. End it first.`);
    const now = new Date();
    const aside = copies.placeAside(data, now);
    if (!convex && existsSync(join(copy, "backend.zip")))
      stop(
        "This copy belongs to a hosted backend, and VELTO_ADMIN_KEY is not set. docs/server.md says where it stands.",
      );
    copies.checkStores(copy);
    if (convex && store !== "web") await hosted.bringBackHosted(convex, copy, aside);
    // What a restore of the backend alone has replaced holds no accounts.
    const hasAccounts = store === "web" || existsSync(join(copy, "web"));
    if (!convex || (store !== "deployment" && hasAccounts)) copies.bringBack(copy, data, now, convex ? "web" : store);
    console.log(`Brought back to ${data}.${existsSync(aside) ? ` What was there is in ${aside}.` : ""}`);
  } else {
    const copyMore = (folder) => {
      // The backend's data may take hours, and needs nothing of this folder.
      copied.abort();
      return convex && hosted.copyHosted(convex, folder);
    };
    await copies.copyStores(data, copy, holder ? copyRunning : undefined, copyMore);
    // Notes the time: the web service's health check warns when no copy was made for long.
    writeFileSync(join(data, "web/copied"), "");
    console.log(`Copied ${copies.companiesIn(copy)} (${data}) to ${copy}, and checked.`);
  }
  process.exit();
} catch (error) {
  stop(error.message);
}

/**
 * A web service alone doesn't answer, and its data can be copied directly. A running backend locks its data, and copies
 * it itself.
 */
async function copyRunning(file) {
  const refusal = await takeLock(lock, `copy ${file}`, () => "");
  if (refusal) throw new Error(refusal);
}

function stop(message) {
  console.error(message);
  process.exit(1);
}
