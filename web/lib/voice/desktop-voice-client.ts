import type { ConnectRuntime } from "@velto/voice/bridge/discover-extension";
import { createExtensionAwareVoiceClient } from "@velto/voice/bridge/extension-client";
import { isDisconnectMessage } from "@velto/voice/bridge/protocol";
import type { VoiceClient } from "@velto/voice/client/voice-client";
import { desktop } from "@/lib/desktop";

/** The telephone runs in another page of the program: all requests go there through the main process. */
export const connectDesktopVoice: ConnectRuntime = async (signal) => {
  if (signal.aborted) return undefined;
  const { port1, port2 } = new MessageChannel();
  const off = desktop.onVoiceMessage((packet) => port2.postMessage(packet));
  port2.onmessage = ({ data }: MessageEvent<unknown>) => {
    if (!isDisconnectMessage(data)) return desktop.voiceSend(data);
    off();
    port2.close();
  };
  return port1;
};

export const createDesktopVoiceClient = (sessionKey: string): VoiceClient =>
  createExtensionAwareVoiceClient(sessionKey, { connect: connectDesktopVoice });
