import { Effect } from "effect";
import { type DeviceAudio, listenTo } from "../devices/surface";
import type { AudioDevice } from "../state/snapshot";

/** Devices without an id are placeholders that the platform shows before it may name any. */
export const listDevices = (devices: readonly MediaDeviceInfo[], kind: MediaDeviceKind): AudioDevice[] =>
  devices
    .filter((each) => each.kind === kind && each.deviceId !== "")
    .map(({ deviceId, label }) => ({ deviceId, label }));

/** A device just plugged in reaches the telephone service's own list a moment after the platform's. */
export const waitForDevice = (audio: DeviceAudio, kind: "input" | "output", deviceId: string) =>
  Effect.callback<void>((resume) => {
    const devices = () => (kind === "input" ? audio.availableInputDevices : audio.availableOutputDevices);
    const check = () => {
      if (!devices().has(deviceId)) return;
      off();
      resume(Effect.void);
    };
    const off = listenTo(audio, { deviceChange: check });
    check();
    return Effect.sync(off);
  }).pipe(Effect.timeout("5 seconds"));
