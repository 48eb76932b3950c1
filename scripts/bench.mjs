// `npm run bench`: figures of each bench/*.ts file; `npm run bench -- deployment` runs one.
import { readdirSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { root, setUp } from "./setup.mjs";

process.env.CHROMIUM = await setUp();
const wanted = process.argv.slice(2);
const names = readdirSync(join(root, "bench"))
  .filter((file) => file.endsWith(".ts"))
  .map((file) => file.slice(0, -3))
  .filter((name) => wanted.length === 0 || wanted.includes(name));
const { build } = await import("./build.mjs");
await build("all");
await build("benches", ...names);
for (const name of names) {
  console.log(`\n${name}`);
  const { run } = await import(pathToFileURL(join(root, `dist/bench/${name}.js`)));
  for (const { name: what, value, goal, ok } of await run()) {
    console.log(`  ${ok === false ? "✗" : " "} ${what.padEnd(56)} ${value.padStart(12)}${goal ? `   (${goal})` : ""}`);
    if (ok === false) process.exitCode = 1;
  }
}
process.exit();
