/** Marks everything that crosses between the pages; the main process holds a copy of its own. */
export const VOICE_BRIDGE = "velto-voice-v1";

/** Posted on a port by the side that closes it. */
export const disconnectMessage = { bridge: VOICE_BRIDGE, type: "disconnect" } as const;
/** Posted to the page's own window when a runtime has become available. */
export const availableMessage = { bridge: VOICE_BRIDGE, type: "available" } as const;
