import { join, resolve } from "node:path";
import { fileCredentials, systemCredentials } from "./credentials";
import { log } from "./log";
import { lockFirst } from "./lock-first";
import type { Shell } from "./shell/port";

const dist = resolve(import.meta.dirname, "..");

// The terminal that the program was started from may be gone; that is no failure.
process.stderr.on("error", () => {});

const shell = await openShell();
const keyInFile = !shell.packaged && process.env.VELTO_CREDENTIALS === "file";

// Electron gets ready only after this module has run to its end, but wants the schemes registered before.
await new Promise<void>((goOn) => {
  const ended = lockFirst({
    shell,
    log,
    credentials: keyInFile ? fileCredentials(join(shell.dataFolder, "credentials.json")) : systemCredentials,
    args: process.argv.slice(1),
    userAgent: () => `Velto (${process.platform})`,
    onStarting: goOn,
    onReady: once(announce),
  });
  void ended.finally(goOn);
});

async function openShell(): Promise<Shell> {
  const development = process.env.VELTO_PAGES_URL;
  const data = process.env.VELTO_DATA;
  const common = {
    pages: join(dist, "renderer"),
    bridges: { page: join(dist, "preload/page.cjs"), audio: join(dist, "preload/audio.cjs") },
    ...(development && { development }),
  };
  if (process.versions.electron) {
    const { ElectronShell } = await import("./shell/electron/shell");
    return new ElectronShell({ ...common, ...(data && { dataFolder: join(data, "desktop") }) });
  }
  const { ChromiumShell } = await import("./shell/chromium/shell");
  return new ChromiumShell({
    ...common,
    program: process.env.CHROMIUM ?? "chromium",
    dataFolder: join(data ?? ".velto", "desktop"),
    headless: process.platform === "linux" && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY,
    // Written for the person at the terminal; a link to open there must stay whole.
    log: (message) => process.stderr.write(`[velto-desktop] ${message}\n`),
  });
}

function announce(): void {
  process.send?.({ type: "ready" });
  const folder = shell.packaged ? undefined : process.env.VELTO_SCREENSHOTS;
  if (folder) keepPictures(folder);
}

/** For looking at the program where there is no screen. */
function keepPictures(folder: string): void {
  void shell
    .pictures(folder)
    .catch((error: unknown) => log("Couldn't take pictures of the windows", error))
    .finally(() => setTimeout(() => keepPictures(folder), 2000).unref());
}

function once(run: () => void): () => void {
  let done = false;
  return () => {
    if (!done) run();
    done = true;
  };
}
