import { desktop } from "../desktop";
import { convex } from "./backend-client";

/**
 * After some failures the client waits up to 24 seconds before it tries again, and only hears of a network that is back.
 * It is told the same as soon as the backend answers.
 */
export async function comeBack(): Promise<void> {
  try {
    await fetch(desktop.config.convexUrl, { method: "HEAD", mode: "no-cors", cache: "no-store" });
  } catch {
    return;
  }
  if (!convex.connectionState().isWebSocketConnected) window.dispatchEvent(new Event("online"));
}
