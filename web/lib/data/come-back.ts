import { desktop } from "../desktop";
import { convex } from "./backend-client";

/**
 * After some failures the client waits up to 24 seconds for its next try, and only an "online" event makes it try
 * sooner. This raises that event as soon as the backend answers.
 */
export async function comeBack(): Promise<void> {
  try {
    await fetch(desktop.config.convexUrl, { method: "HEAD", mode: "no-cors", cache: "no-store" });
  } catch {
    return;
  }
  if (!convex.connectionState().isWebSocketConnected) window.dispatchEvent(new Event("online"));
}
