import type * as Electron from "electron";
import type { BridgeHost } from "../port";

type Answer = { value?: unknown; error?: string };

export function electronHost(): BridgeHost {
  // Sandboxed bridge scripts may load this one module of the platform; elsewhere the call would fail.
  const { contextBridge, ipcRenderer } = require("electron") as typeof Electron;
  return {
    args: process.argv,
    platform: process.platform,
    publish: (name, object) => contextBridge.exposeInMainWorld(name, object),
    async invoke(channel, input) {
      // Failures are sent as data, because the platform would put its own words before a thrown message.
      const { value, error } = (await ipcRenderer.invoke(channel, input)) as Answer;
      if (error !== undefined) throw new Error(error);
      return value;
    },
    send: (channel, payload) => ipcRenderer.send(channel, payload),
    on(channel, listener) {
      const entry = (_event: unknown, payload: unknown): void => listener(payload);
      ipcRenderer.on(channel, entry);
      return () => void ipcRenderer.off(channel, entry);
    },
  };
}
