import { expect, test, vi } from "vitest";
import type { BridgeHost } from "../shell/port";
import { decodeDesktopConfig, encodeDesktopConfig } from "./config";
import { audioBridge } from "./desktop-audio";
import type { DesktopAudio } from "./desktop-types";

const CONFIG = { convexUrl: "https://b.test", webUrl: "https://w.test" };

test("hands the configuration over in one argument", () => {
  const argument = encodeDesktopConfig(CONFIG);
  expect(argument).toBe(
    "--velto-desktop-config=%7B%22convexUrl%22%3A%22https%3A%2F%2Fb.test%22%2C%22webUrl%22%3A%22https%3A%2F%2Fw.test%22%7D",
  );
  expect(decodeDesktopConfig(["--other", argument])).toEqual(CONFIG);
  expect(() => decodeDesktopConfig([])).toThrow("Desktop config is missing.");
  for (const text of ["%", "{}", "[]", "null"])
    expect(() => decodeDesktopConfig([`--velto-desktop-config=${text}`])).toThrow("Desktop config is invalid.");
});

test("the audio page reports ready once and acknowledges after its last handler", async () => {
  const sent: [string, unknown][] = [];
  const listeners = new Map<string, (payload: unknown) => void>();
  let desktopAudio!: DesktopAudio;
  const host: BridgeHost = {
    args: [encodeDesktopConfig(CONFIG)],
    platform: "linux",
    publish: (_, object) => void (desktopAudio = object as DesktopAudio),
    invoke: async (_, input) => input,
    send: (channel, payload) => void sent.push([channel, payload]),
    on: (channel, listener) => (listeners.set(channel, listener), () => {}),
  };
  audioBridge(host);
  expect(() => desktopAudio.onVoiceMessage(null!)).toThrow("Listener must be a function.");
  expect(sent).toEqual([]);
  desktopAudio.onVoiceMessage(() => {});
  desktopAudio.onVoiceMessage(() => {});
  expect(sent.splice(0)).toEqual([["desktop:audio-ready", undefined]]);
  await expect(desktopAudio.voiceToken({ refresh: true, other: 1 } as object)).resolves.toEqual({ refresh: true });

  let finish!: () => void;
  desktopAudio.onShutdown(() => new Promise<void>((resolve) => (finish = resolve)));
  desktopAudio.onShutdown(() => {
    throw new Error("broken");
  });
  const removed = vi.fn();
  desktopAudio.onShutdown(removed)();
  listeners.get("desktop:audio-shutdown")!("id-1");
  await Promise.resolve();
  expect(sent).toEqual([]);
  finish();
  await vi.waitFor(() => expect(sent).toEqual([["desktop:audio-shutdown-ack", "id-1"]]));
  expect(removed).not.toHaveBeenCalled();
});
