import { Effect, type Scope } from "effect";
import type { Role } from "../channels";
import type { Log } from "../log";
import type { MicrophoneStatus } from "../preload/desktop-types";
import { listen, runAsPromise } from "../scope";
import type { Page, Shell } from "../shell/port";
import { makeMicrophone, type MicrophonePermissionError } from "./microphone";
import { allowedPermission } from "./permissions";

export interface WindowPermissions {
  installPermissions: (roleOf: (page: Page | null) => Role | null) => Effect.Effect<unknown, never, Scope.Scope>;
  requestMicrophoneAccess: Effect.Effect<MicrophoneStatus>;
  enableMicrophoneAccess: Effect.Effect<MicrophoneStatus>;
}

/** A page may use something when its role allows it and, for the microphone, the system does too. */
export function makeWindowPermissions(shell: Shell, log: Log): WindowPermissions {
  const microphone = makeMicrophone({
    platform: shell.platform,
    status: () => shell.microphone.status(),
    ask: () => shell.microphone.ask(),
    openSettings: (url) => shell.openExternal(url),
  });
  const orUnavailable = (status: Effect.Effect<MicrophoneStatus, MicrophonePermissionError>) =>
    Effect.catchTag(status, "MicrophonePermissionError", (error) => {
      log("Microphone permission failed", error);
      return Effect.succeed<MicrophoneStatus>("unavailable");
    });
  const requestMicrophoneAccess = orUnavailable(microphone.request);

  return {
    requestMicrophoneAccess,
    enableMicrophoneAccess: orUnavailable(microphone.enable),
    installPermissions: (roleOf) =>
      listen(() =>
        shell.permissions({
          request: async (page, permission, media) => {
            if (!allowedPermission(roleOf(page), permission, media)) return false;
            return permission !== "media" || (await runAsPromise(requestMicrophoneAccess)) === "granted";
          },
          check: (page, permission, media) =>
            allowedPermission(roleOf(page), permission, media) && (permission !== "media" || microphone.isGranted()),
        }),
      ),
  };
}
