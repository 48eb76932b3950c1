import { BrowserAudio } from "@velto/voice/audio/browser-audio";
import { TokenManager } from "@velto/voice/auth/token-manager";
import { MicrophoneError, TokenError } from "@velto/voice/state/errors";
import { Effect, Layer } from "effect";
import type { DesktopAudio, MicrophoneStatus } from "../../main/preload/desktop-types";

const UNCHECKED = "Unable to check microphone access. Restart Velto and try again.";

/** The browser's sound devices; the microphone also needs the system's permission. */
export const desktopAudioLayer = ({
  platform,
  requestMicrophoneAccess,
}: Pick<DesktopAudio, "platform" | "requestMicrophoneAccess">): Layer.Layer<BrowserAudio> =>
  Layer.effect(
    BrowserAudio,
    Effect.map(BrowserAudio, (browser) => ({
      ...browser,
      getUserMedia: (deviceId) =>
        Effect.tryPromise({
          try: () => requestMicrophoneAccess(),
          catch: (cause) => new MicrophoneError({ message: UNCHECKED, reason: "unavailable", cause }),
        }).pipe(
          Effect.flatMap((status): Effect.Effect<MediaStream, unknown> =>
            status === "granted" ? browser.getUserMedia(deviceId) : Effect.fail(refusal(status, platform)),
          ),
        ),
    })),
  ).pipe(Layer.provide(BrowserAudio.layer));

function refusal(status: Exclude<MicrophoneStatus, "granted">, platform: string): MicrophoneError {
  if (status === "unavailable") return new MicrophoneError({ message: UNCHECKED, reason: "unavailable" });
  return new MicrophoneError({ message: adviceFor(status, platform), reason: "permission-denied" });
}

function adviceFor(status: "denied" | "restricted", platform: string): string {
  if (status === "restricted") {
    return "Microphone access is restricted by your system. Ask your administrator to allow Velto.";
  }
  return platform === "darwin"
    ? "Allow Velto in System Settings > Privacy & Security > Microphone, then restart Velto."
    : "Allow desktop apps to use your microphone in Settings > Privacy & security > Microphone, then enable it again.";
}

/** The bridge puts this text before the main process's own sentence. */
const TRANSPORT_PREFIX = /^Error invoking remote method 'desktop:voice-token': (Error: )?/;

/** Tokens come from the main process, which holds the session. */
export const desktopTokenLayer = ({ voiceToken }: Pick<DesktopAudio, "voiceToken">): Layer.Layer<TokenManager> => {
  const ask = (preflight: boolean, refresh: boolean) =>
    Effect.tryPromise({
      try: () => voiceToken({ preflight, refresh }),
      catch: (cause) =>
        new TokenError({
          message:
            cause instanceof Error
              ? cause.message.replace(TRANSPORT_PREFIX, "")
              : "Unable to connect to voice. Check your connection and try again.",
          cause,
        }),
    });
  return Layer.succeed(TokenManager, {
    getToken: ({ forceRefresh = false } = {}) => ask(false, forceRefresh),
    getPreflightToken: () => ask(true, false),
  });
};
