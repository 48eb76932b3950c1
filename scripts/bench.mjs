// `npm run bench`: figures of each bench/*.ts file; `npm run bench -- deployment` runs one.
import { readdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { root, setUp } from "./setup.mjs";

const known = readdirSync(join(root, "bench"))
  .filter((file) => file.endsWith(".ts"))
  .map((file) => file.slice(0, -3));
const wanted = process.argv.slice(2);
const unknown = wanted.find((name) => !known.includes(name));
if (unknown !== undefined) {
  console.error(`There are no figures called "${unknown}". There are: ${known.join(", ")}.`);
  process.exit(1);
}
const names = wanted.length > 0 ? wanted : known;

process.env.CHROMIUM = await setUp();
const { build, buildPart } = await import("./build.mjs");
const folder = join(await build(), `bench-${process.pid}`);
await buildPart("benches", folder, ...names);
for (const name of names) {
  console.log(`\n${name}`);
  const { run } = await import(pathToFileURL(join(folder, `${name}.js`)));
  const figures = await run().catch((error) => {
    console.error(error);
    process.exitCode = 1;
    return [];
  });
  for (const { name: what, value, goal, ok } of figures) {
    console.log(`  ${ok === false ? "✗" : " "} ${what.padEnd(56)} ${value.padStart(12)}${goal ? `   (${goal})` : ""}`);
    if (ok === false) process.exitCode = 1;
  }
}
rmSync(folder, { recursive: true });
process.exit();
