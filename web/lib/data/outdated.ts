import { toastManager } from "@velto/ui/components/toast";
import { desktopFetch } from "../desktop-fetch";

const MINUTE = 60_000;

let askedAt = -Infinity;

/**
 * Call this when a backend function fails without a sentence of its own. The company's server may have been updated
 * since this program was built: then the function has changed or is gone, and trying again can't help.
 */
export async function tellIfOutdated(): Promise<void> {
  if (performance.now() - askedAt < MINUTE) return;
  askedAt = performance.now();
  const response = await desktopFetch("/api/release");
  if (!response.ok) return;
  const { release } = (await response.json()) as { release: string };
  if (release === import.meta.env.VELTO_RELEASE) return;
  toastManager.add({
    id: "outdated",
    type: "warning",
    title: "Update Velto",
    description:
      "Your company's server has another version than this window. Quit Velto and open it again; if that brings no update, ask whoever runs the server for the new version.",
    timeout: 0,
  });
}
