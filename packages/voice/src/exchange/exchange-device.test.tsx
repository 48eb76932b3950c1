import { afterEach, expect, test, vi } from "vitest";
import type { DeviceSettings } from "../devices/surface";
import { EchoTest } from "./echo-test";
import { ExchangeDevice } from "./exchange-device";
import type { DeviceMessage, ExchangeMessage } from "./protocol";

/** Plays the line to an exchange that answers every call and has forgotten all calls after an interruption. */
class PlayedLine extends EventTarget {
  static readonly OPEN = 1;
  static last: PlayedLine;
  readonly readyState = PlayedLine.OPEN;

  constructor() {
    super();
    PlayedLine.last = this;
    setTimeout(() => this.dispatchEvent(new Event("open")));
  }

  send(text: string): void {
    void this.answer(JSON.parse(text) as DeviceMessage);
  }

  private async answer(message: DeviceMessage): Promise<void> {
    if (message.type === "hello") this.say({ type: "welcome", legs: [] });
    if (message.type !== "connect") return;
    const peer = new RTCPeerConnection();
    await peer.setRemoteDescription({ type: "offer", sdp: message.offer });
    await peer.setLocalDescription();
    this.say({ type: "answer", leg: message.leg, answer: peer.localDescription!.sdp });
    this.say({ type: "accepted", leg: message.leg });
  }

  say(message: ExchangeMessage): void {
    this.dispatchEvent(new MessageEvent("message", { data: JSON.stringify(message) }));
  }

  close(): void {
    this.dispatchEvent(new Event("close"));
  }
}

afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

const SETTINGS: DeviceSettings = {
  allowIncomingWhileBusy: true,
  appName: "Test",
  codecPreferences: ["pcmu"],
  enableImprovedSignalingErrorPrecision: true,
  tokenRefreshMs: 60_000,
};

test("a call that didn't outlive a break of the line says that it was lost", async () => {
  vi.stubGlobal("WebSocket", PlayedLine);
  const context = new AudioContext();
  const { stream } = context.createMediaStreamDestination();
  vi.spyOn(navigator.mediaDevices, "getUserMedia").mockResolvedValue(stream);
  const device = new ExchangeDevice("ws://127.0.0.1:1", "token", SETTINGS);
  const call = await device.connect({ params: { To: "+16145550123", voiceCallId: "record" } });
  const happened: string[] = [];
  call.on("accept", () => happened.push("accept"));
  call.on("reconnecting", () => happened.push("reconnecting"));
  call.on("error", (cause) => happened.push(`error ${(cause as { code: number }).code}`));
  call.on("disconnect", () => happened.push("disconnect"));
  await expect.poll(() => happened).toEqual(["accept"]);

  PlayedLine.last.close();
  await expect.poll(() => happened).toEqual(["accept", "reconnecting", "error 31005", "disconnect"]);
  device.destroy();
  await context.close();
});

test("the sound of the machine rests once nobody rings or speaks any more", async () => {
  vi.stubGlobal("WebSocket", PlayedLine);
  const microphone = new AudioContext();
  const { stream } = microphone.createMediaStreamDestination();
  vi.spyOn(navigator.mediaDevices, "getUserMedia").mockResolvedValue(stream);
  const contexts: AudioContext[] = [];
  const { AudioContext: Own } = window;
  vi.stubGlobal(
    "AudioContext",
    class extends Own {
      constructor() {
        super();
        contexts.push(this);
      }
    },
  );
  const device = new ExchangeDevice("ws://127.0.0.1:1", "token", SETTINGS);
  const call = await device.connect({ params: { To: "+16145550123", voiceCallId: "one" } });
  PlayedLine.last.say({ type: "incoming", connectToken: "ringing", voiceCallId: "two", from: "+1", to: "+2" });
  call.disconnect();
  expect(contexts.map(({ state }) => state)).not.toContain("closed");
  PlayedLine.last.say({ type: "cancelled", connectToken: "ringing" });
  await expect.poll(() => contexts.map(({ state }) => state)).toEqual(["closed"]);
  device.destroy();
  await microphone.close();
});

test("nothing stays open of a call or a test that is given up while it begins", async () => {
  vi.stubGlobal("WebSocket", PlayedLine);
  const context = new AudioContext();
  const peers: RTCPeerConnection[] = [];
  const { RTCPeerConnection: Own } = window;
  vi.stubGlobal(
    "RTCPeerConnection",
    class extends Own {
      constructor() {
        super();
        peers.push(this);
      }
    },
  );
  const heard: MediaStream[] = [];
  vi.spyOn(navigator.mediaDevices, "getUserMedia").mockImplementation(async () => {
    const { stream } = context.createMediaStreamDestination();
    heard.push(stream);
    return stream;
  });
  const device = new ExchangeDevice("ws://127.0.0.1:1", "token", SETTINGS);
  const connecting = device.connect({ params: { To: "+16145550123", voiceCallId: "record" } });
  device.destroy();
  await expect(connecting).rejects.toThrow("closed");
  const echo = new EchoTest("ws://127.0.0.1:1", "token");
  echo.stop();
  const states = () => [
    ...heard.flatMap((stream) => stream.getTracks().map(({ readyState }) => readyState)),
    ...peers.map(({ connectionState }) => connectionState),
  ];
  await expect.poll(states).toEqual(["ended", "ended", "closed", "closed"]);
  await context.close();
});
