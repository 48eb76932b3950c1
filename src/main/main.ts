import { join, resolve } from "node:path";
import { myTurn } from "../../server/my-turn";
import { fileCredentials, systemCredentials } from "./credentials";
import { lockFirst } from "./lock-first";
import { log } from "./log";
import { hasCredentialStore, hasDisplay } from "./machine";
import type { Shell } from "./shell/port";

const dist = resolve(import.meta.dirname, "..");

// The terminal that started the program may be closed by now; writing to it must not end the program.
process.stderr.on("error", () => {});

const shell = await openShell();
const keyInFile = !shell.packaged && !hasCredentialStore();

// Electron is ready only after this module has finished, but the schemes have to be registered before that.
await new Promise<void>((goOn) => {
  const ended = lockFirst({
    shell,
    log,
    credentials: keyInFile ? fileCredentials(join(shell.dataFolder, "credentials.json")) : systemCredentials,
    args: process.argv.slice(1),
    userAgent: () => `Velto (${process.platform})`,
    served: myTurn(),
    onStarting: () => {
      process.send?.({ type: "starting" });
      if (keyInFile) say("No desktop session: the key of your sign-in is kept in a file of the data folder.");
      goOn();
    },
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
    return new ElectronShell({
      ...common,
      resources: join(dist, "resources"),
      ...(data && { dataFolder: join(data, "desktop") }),
    });
  }
  const { ChromiumShell } = await import("./shell/chromium/shell");
  return new ChromiumShell({
    ...common,
    program: process.env.CHROMIUM ?? "chromium",
    dataFolder: join(data ?? ".velto", "desktop"),
    headless: !hasDisplay(),
    controllable: process.env.VELTO_CONTROL === "1",
    log: say,
    launcher: JSON.parse(process.env.VELTO_LAUNCHER ?? "[]") as string[],
  });
}

/** For the person at the terminal: a link must stay on one line to be opened from there. */
function say(message: string): void {
  process.stderr.write(`[velto-desktop] ${message}\n`);
}

function announce(): void {
  process.send?.({ type: "ready" });
  if (!hasDisplay()) {
    const address = shell.debugAddress();
    const control = address ? ` Test tools reach them at ${address}.` : "";
    say(`There is no display, so the windows stay out of sight.${control}`);
  }
  const folder = shell.packaged ? undefined : process.env.VELTO_SCREENSHOTS;
  if (folder) keepPictures(folder);
  else if (!hasDisplay()) say("For pictures of the windows: npm start -- --screenshots DIR");
}

/** Saves pictures of the windows on a computer without a screen. */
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
