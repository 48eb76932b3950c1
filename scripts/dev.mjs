// `npm run dev`: the program with live pages. Changed functions and services run anew; a changed desktop program waits
// for the next start. It takes the options of `npm start`.
import { startPrograms } from "./programs.mjs";
import { setUp } from "./setup.mjs";

let folder;
const running = await startPrograms({
  prepare: async () => {
    const chromium = await setUp();
    const [{ createServer }, { buildPart, ownFolder }] = await Promise.all([import("vite"), import("./build.mjs")]);
    folder = ownFolder();
    await buildPart("programs", folder);
    const pages = await createServer({ server: { host: "127.0.0.1" }, logLevel: "warn" });
    await pages.listen();
    return { chromium, build: folder, pages: pages.resolvedUrls.local[0] };
  },
});
if (running) {
  const [{ watch }, { programs }] = await Promise.all([import("rolldown"), import("./build.mjs")]);
  const settings = await programs(folder);
  // Running programs still load parts of the build that they began with.
  const watcher = watch({ ...settings, output: { ...settings.output, cleanDir: false } });
  let isFirst = true;
  let isBroken = false;
  watcher.on("event", async (event) => {
    if (event.code === "START") isBroken = false;
    if (event.code === "ERROR") {
      isBroken = true;
      console.error(event.error.message);
    }
    if (event.code !== "END") return;
    // The programs of the last good build keep running until the mistake is mended.
    if (!isFirst && !isBroken) await running.restartServices();
    isFirst = false;
  });
  await running.stopped;
}
process.exit();
