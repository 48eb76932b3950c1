import { closeMessagePort } from "./rpc";
import { VOICE_BRIDGE } from "./messages";

const PROBE_MS = 200;
const PATIENCE_MS = 1500;

/** Returns a port to a voice runtime outside this page, or nothing. */
export type ConnectRuntime = (signal: AbortSignal) => Promise<MessagePort | undefined>;

/** Looks for a voice runtime by a message to the own window. The question never starts a runtime. */
export const discoverExtension: ConnectRuntime = (signal) =>
  new Promise((resolve) => {
    if (signal.aborted) return resolve(undefined);
    const id = crypto.randomUUID();
    const asked = new Map<MessagePort, (event: MessageEvent) => void>();

    const finish = (found?: MessagePort) => {
      clearInterval(probes);
      clearTimeout(patience);
      signal.removeEventListener("abort", abort);
      for (const [port, hear] of asked) {
        port.removeEventListener("message", hear);
        if (port !== found) closeMessagePort(port);
      }
      asked.clear();
      resolve(found);
    };
    const abort = () => finish();
    const probe = () => {
      const { port1, port2 } = new MessageChannel();
      const hear = ({ data }: MessageEvent) => {
        if (data === VOICE_BRIDGE && asked.has(port1)) finish(port1);
      };
      asked.set(port1, hear);
      port1.addEventListener("message", hear);
      port1.start();
      window.postMessage({ bridge: VOICE_BRIDGE, id, type: "connect" }, ownAddress(), [port2]);
    };

    signal.addEventListener("abort", abort);
    const probes = setInterval(probe, PROBE_MS);
    const patience = setTimeout(abort, PATIENCE_MS);
    probe();
  });

/** Pages opened from files have no origin that a message could be sent to; "/" always means the page's own. */
export const ownAddress = () => "/";

export const isFromOwnPage = ({ source, origin }: MessageEvent): boolean =>
  source === window && origin === window.origin;
