import type { DesktopConfig } from "./preload/desktop-types";
import { parsePublicOrigin } from "./validation/links";

/** The packaging script puts both values in place of these expressions. */
export function readDesktopConfig(): DesktopConfig {
  return {
    convexUrl: parsePublicOrigin(process.env.VELTO_BACKEND_URL, "VELTO_BACKEND_URL"),
    webUrl: parsePublicOrigin(process.env.VELTO_WEB_ORIGIN, "VELTO_WEB_ORIGIN"),
  };
}
