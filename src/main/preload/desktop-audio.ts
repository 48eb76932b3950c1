import { IPC } from "../channels";
import type { BridgeHost } from "../shell/port";
import { bridgeOver, requireFunction, voiceTokenOptions } from "./bridge";
import { decodeDesktopConfig } from "./config";
import type { DesktopAudio } from "./desktop-types";

/** Runs before the scripts of the hidden audio page. */
export function audioBridge(host: BridgeHost): void {
  const { ask, tell, on } = bridgeOver(host);
  const shutdownHandlers = new Set<{ run: () => unknown }>();
  let ready = false;

  on(IPC.audioShutdown, (id) => {
    // A handler that throws must not keep the others from ending their calls.
    const handlers = [...shutdownHandlers].map(async ({ run }) => run());
    void Promise.allSettled(handlers).then(() => tell(IPC.audioShutdownAck, id));
  });

  const desktopAudio: DesktopAudio = {
    config: decodeDesktopConfig(host.args),
    enableMicrophoneAccess: () => ask(IPC.microphoneEnable),
    onShutdown(handler) {
      requireFunction(handler, "Handler must be a function.");
      const entry = { run: handler };
      shutdownHandlers.add(entry);
      return () => shutdownHandlers.delete(entry);
    },
    onVoiceMessage(listener) {
      const off = on(IPC.voiceMessage, listener);
      if (!ready) tell(IPC.audioReady);
      ready = true;
      return off;
    },
    platform: host.platform,
    requestMicrophoneAccess: () => ask(IPC.microphoneAccess),
    voiceSend: (packet) => tell(IPC.voiceSend, packet),
    voiceToken: (input) => ask(IPC.voiceToken, voiceTokenOptions(input)),
  };
  host.publish("desktopAudio", desktopAudio);
}
