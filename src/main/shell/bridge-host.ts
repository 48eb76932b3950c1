import { chromiumHost, runsInChromium } from "./chromium/host";
import { electronHost } from "./electron/host";
import type { BridgeHost } from "./port";

/** The host of the window that this bridge script runs in. One built script serves both platforms. */
export const bridgeHost = (): BridgeHost => (runsInChromium() ? chromiumHost() : electronHost());
