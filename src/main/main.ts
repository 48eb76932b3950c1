import { join, resolve } from "node:path";
import { fileCredentials, systemCredentials } from "./credentials";
import { log } from "./log";
import { program } from "./program";
import { ChromiumShell } from "./shell/chromium/shell";
import type { Shell } from "./shell/port";

const dist = resolve(import.meta.dirname, "..");

const shell = openShell();
const inFile = !shell.packaged && process.env.VELTO_CREDENTIALS === "file";

await program({
  shell,
  log,
  credentials: inFile ? fileCredentials(join(shell.dataFolder, "credentials.json")) : systemCredentials,
  args: process.argv.slice(1),
  userAgent: () => `Velto (${process.platform})`,
  onReady: once(() => {
    process.send?.({ type: "ready" });
    const folder = process.env.VELTO_SCREENSHOTS;
    if (folder) keepPictures(shell, folder);
  }),
});

function openShell(): Shell {
  return new ChromiumShell({
    program: process.env.CHROMIUM ?? "chromium",
    dataFolder: join(process.env.VELTO_DATA ?? ".velto", "desktop"),
    pages: join(dist, "renderer"),
    ...(process.env.VELTO_PAGES_URL && { development: process.env.VELTO_PAGES_URL }),
    bridges: { page: join(dist, "preload/page.cjs"), audio: join(dist, "preload/audio.cjs") },
    headless: process.platform === "linux" && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY,
    log: (message) => log(message),
  });
}

/** For looking at the program where there is no screen. */
function keepPictures(shell: Shell, folder: string): void {
  const take = () =>
    void shell
      .pictures(folder)
      .catch((error: unknown) => log("Couldn't take pictures of the windows", error))
      .finally(() => setTimeout(take, 2000).unref());
  take();
}

function once(run: () => void): () => void {
  let done = false;
  return () => {
    if (!done) run();
    done = true;
  };
}
