import type { BrowserWindowConstructorOptions } from "electron";
import type { Kind } from "../port";

/** The storage of the workspace and the sign-in window; only pages with this storage reach the chat scheme. */
export const APP_PARTITION = "persist:velto-app";

const CLEAR = "#00000000";

/** How the windows of each kind look and behave on one platform. */
export function lookOf(kind: Kind, platform: NodeJS.Platform, icon: string): BrowserWindowConstructorOptions {
  const mac = platform === "darwin";
  const branded = mac ? {} : { icon };
  switch (kind) {
    case "app":
      if (!mac) return { ...branded, autoHideMenuBar: true, backgroundColor: "#ffffff" };
      return {
        titleBarStyle: "hidden",
        trafficLightPosition: { x: 16, y: 16 },
        backgroundColor: CLEAR,
        vibrancy: "under-window",
        visualEffectState: "followWindow",
      };
    case "sign-in":
      return {
        ...branded,
        resizable: false,
        maximizable: false,
        fullscreenable: false,
        autoHideMenuBar: true,
        backgroundColor: "#ffffff",
      };
    case "call":
      return {
        alwaysOnTop: true,
        frame: false,
        transparent: true,
        backgroundColor: CLEAR,
        ...(mac && { type: "panel", vibrancy: "popover", visualEffectState: "active" }),
        fullscreenable: false,
        maximizable: false,
        minimizable: false,
        resizable: false,
        skipTaskbar: true,
      };
    case "audio":
      return { focusable: false, skipTaskbar: true };
    default:
      return kind satisfies never;
  }
}
