// `npm run dev`: the program with live pages. Changed functions and services run anew; a changed desktop program waits
// for the next start.
import { startPrograms } from "./programs.mjs";
import { setUp } from "./setup.mjs";

const running = await startPrograms({
  prepare: async () => {
    const chromium = await setUp();
    const [{ createServer }, { build }] = await Promise.all([import("vite"), import("./build.mjs")]);
    await build("programs");
    const pages = await createServer({ server: { host: "127.0.0.1" }, logLevel: "warn" });
    await pages.listen();
    return { chromium, pages: pages.resolvedUrls.local[0] };
  },
  demo: "demo",
});
if (running) {
  const [{ watch }, { programs }] = await Promise.all([import("rolldown"), import("./build.mjs")]);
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
