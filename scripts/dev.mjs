// `npm run dev`: the program with live pages. Changed functions and services run anew; a changed desktop program waits
// for the next start.
import { setUp } from "./setup.mjs";

const chromium = await setUp();
const [{ createServer }, { watch }, { build, programs }, { startPrograms }] = await Promise.all([
  import("vite"),
  import("rolldown"),
  import("./build.mjs"),
  import("./programs.mjs"),
]);
await build("programs");
const pages = await createServer({ server: { host: "127.0.0.1" }, logLevel: "warn" });
await pages.listen();
const running = await startPrograms({ chromium, demo: "demo", pages: pages.resolvedUrls.local[0] });
if (running) {
  const settings = await programs();
  // Running programs still load parts of the build that they began with.
  const watcher = watch({ ...settings, output: { ...settings.output, cleanDir: false } });
  let builds = 0;
  watcher.on("event", async (event) => {
    if (event.code === "ERROR") console.error(event.error.message);
    if (event.code === "END" && builds++ > 0) await running.restartServices();
  });
  await running.stopped;
}
process.exit();
