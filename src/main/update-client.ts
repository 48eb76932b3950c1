import { DesktopInputError } from "./errors";
import type { UpdateClient, UpdateEvents } from "./updates";

const NAMES = {
  available: "update-available",
  cancelled: "update-cancelled",
  failed: "error",
  downloaded: "update-downloaded",
} as const;

/** Exists only in a packaged program. The client checks the checksum and signature of what it downloads. */
export async function platformUpdateClient(): Promise<UpdateClient> {
  const url = parseFeed(process.env.VELTO_UPDATE_FEED);
  const { autoUpdater } = await import("electron-updater");
  autoUpdater.setFeedURL({ provider: "generic", url });
  autoUpdater.autoDownload = true;
  autoUpdater.autoInstallOnAppQuit = false;
  return {
    on<K extends keyof UpdateEvents>(event: K, listener: (...values: UpdateEvents[K]) => void) {
      const forward = (value?: { version?: string }) => {
        const values = event === "downloaded" ? [value?.version ?? ""] : event === "failed" ? [value] : [];
        listener(...(values as UpdateEvents[K]));
      };
      autoUpdater.on(NAMES[event] as "error", forward as (error: Error) => void);
      return () => void autoUpdater.off(NAMES[event] as "error", forward as (error: Error) => void);
    },
    async check() {
      const result = await autoUpdater.checkForUpdates();
      if (!result?.downloadPromise) return null;
      return { finished: result.downloadPromise, cancel: () => result.cancellationToken?.cancel() };
    },
    quitAndInstall: (silent, startAgain) => {
      // On a Mac both arguments are ignored, and only this setting counts.
      autoUpdater.autoRunAppAfterInstall = startAgain;
      autoUpdater.quitAndInstall(silent, startAgain);
    },
  };
}

/** Updates are programs, so they may only come over https, or from this computer in a test. */
export function parseFeed(value: string | undefined): string {
  const url = value && URL.canParse(value) ? new URL(value) : undefined;
  const isLocal = url?.protocol === "http:" && ["127.0.0.1", "localhost", "[::1]"].includes(url.hostname);
  if (url?.protocol !== "https:" && !isLocal)
    throw new DesktopInputError("VELTO_UPDATE_FEED must be an https address.");
  return url!.href;
}
