import { Context, Effect, Layer } from "effect";
import { DEFAULT_DEVICE } from "../state/snapshot";
import { playCallCue } from "./call-cue";
import { orAbandon } from "./late";

/** The platform's microphones and speakers. A host replaces the parts that work differently in its window. */
export class BrowserAudio extends Context.Service<
  BrowserAudio,
  {
    readonly enumerateDevices: () => Effect.Effect<readonly MediaDeviceInfo[], unknown>;
    readonly getUserMedia: (deviceId?: string) => Effect.Effect<MediaStream, unknown>;
    /** Returns a function that ends the subscription. */
    readonly onDeviceChange: (listener: () => void) => () => void;
    /** Returns a function that stops the cue. */
    readonly playCallCue: () => () => void;
  }
>()("@velto/voice/audio/BrowserAudio") {
  static readonly layer = Layer.succeed(BrowserAudio, {
    enumerateDevices: () => Effect.tryPromise({ try: () => navigator.mediaDevices.enumerateDevices(), catch: own }),
    getUserMedia: (deviceId = DEFAULT_DEVICE) =>
      orAbandon(
        () =>
          navigator.mediaDevices.getUserMedia({
            audio: deviceId === DEFAULT_DEVICE ? true : { deviceId: { exact: deviceId } },
          }),
        stopTracks,
      ),
    onDeviceChange: (listener) => {
      const { mediaDevices } = globalThis.navigator as { mediaDevices?: MediaDevices };
      mediaDevices?.addEventListener("devicechange", listener);
      return () => mediaDevices?.removeEventListener("devicechange", listener);
    },
    playCallCue,
  });
}

const own = (error: unknown) => error;

export function stopTracks(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}
