/*
 * Reads the system's microphone permission, asks for it where that is possible and can lead the
 * member to the system settings. `request` and `enable` take turns through one lock, while
 * `isGranted` answers at once without it. Failures of the system calls become a
 * `MicrophonePermissionError`, except in `isGranted`, where they count as not granted.
 */
import { Effect, Semaphore } from "effect";
import type { MicrophoneStatus } from "../preload/desktop-types";

export class MicrophonePermissionError extends Error {
  /**
   * `Effect.catchTag` finds the error by this field.
   */
  readonly _tag = "MicrophonePermissionError";
  override readonly name = "MicrophonePermissionError";
}

interface MicrophoneOptions {
  platform: string;
  status: () => string;
  ask: () => Promise<boolean>;
  openSettings: (url: string) => Promise<void>;
}

export interface Microphone {
  request: Effect.Effect<MicrophoneStatus, MicrophonePermissionError>;
  enable: Effect.Effect<MicrophoneStatus, MicrophonePermissionError>;
  isGranted: () => boolean;
}

const SETTINGS_URLS = {
  darwin: "x-apple.systempreferences:com.apple.preference.security?Privacy_Microphone",
  other: "ms-settings:privacy-microphone",
};

/** The system's own permission for the microphone, which a page needs beside that of its window. */
export function makeMicrophone({ platform, status, ask, openSettings }: MicrophoneOptions): Microphone {
  // On other platforms there is nothing to ask, so the microphone counts as granted.
  const hasPermission = platform === "darwin" || platform === "win32";
  // One question at a time: callers that waited get the answer to the first one.
  const lock = Semaphore.makeUnsafe(1);
  const failure = (message: string) => (cause: unknown) => new MicrophonePermissionError(message, { cause });

  const askSystem = Effect.gen(function* () {
    if (!hasPermission) return "granted";
    const current = yield* Effect.try({
      try: () => status(),
      catch: failure("Unable to check microphone permission."),
    });
    // A settled answer is returned without a question. Of the remaining states, just
    // "not-determined" on macOS leads to one; on Windows the same state gives "unavailable".
    if (current === "granted" || current === "denied" || current === "restricted") return current;
    if (current !== "not-determined" || platform !== "darwin") return "unavailable";
    const granted = yield* Effect.tryPromise({
      try: ask,
      catch: failure("Unable to request microphone permission."),
    });
    return granted ? "granted" : "denied";
  });
  const request = lock.withPermit(askSystem);

  // Opens the settings but doesn't wait for a change there: the result is still "denied". A
  // "restricted" status opens nothing.
  const enable = Effect.tap(request, (current) =>
    current === "denied"
      ? Effect.tryPromise({
          try: () => openSettings(platform === "darwin" ? SETTINGS_URLS.darwin : SETTINGS_URLS.other),
          catch: failure("Unable to open microphone settings."),
        })
      : Effect.void,
  );

  const isGranted = () => {
    try {
      return !hasPermission || status() === "granted";
    } catch {
      return false;
    }
  };

  return { request, enable, isGranted };
}
