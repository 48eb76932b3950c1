import { createExtensionAwareVoiceClient } from "@velto/voice/bridge/extension-client";
import { encodeSnapshot } from "@velto/voice/bridge/wire";
import type { PhoneCall, PhoneDevice } from "@velto/voice/devices/surface";
import { ExchangeDevice } from "@velto/voice/exchange/exchange-device";
import { initialVoiceSnapshot } from "@velto/voice/state/snapshot";

const SETTINGS = {
  allowIncomingWhileBusy: true,
  appName: "bench",
  codecPreferences: [],
  enableImprovedSignalingErrorPrecision: true,
  tokenRefreshMs: 0,
};
const LOUD = 0.05;

const context = new AudioContext();

/** The only microphone of this page: silent until it clicks. */
const mouth = context.createMediaStreamDestination();
const silent = context.createGain();
silent.gain.value = 0;
const tone = context.createOscillator();
tone.connect(silent).connect(mouth);
tone.start();
navigator.mediaDevices.getUserMedia = async () => mouth.stream.clone();

const open = (address: string, token: string) => new ExchangeDevice(address, token, SETTINGS);
const once = <Value = void>(target: { on(name: string, listener: (value: Value) => void): unknown }, name: string) =>
  new Promise<Value>((resolve) => void target.on(name, resolve));

function ear(call: PhoneCall): () => boolean {
  const analyser = context.createAnalyser();
  analyser.fftSize = 256;
  context.createMediaStreamSource(call.getRemoteStream()!).connect(analyser);
  const samples = new Float32Array(analyser.fftSize);
  return () => {
    analyser.getFloatTimeDomainData(samples);
    return samples.some((sample) => Math.abs(sample) > LOUD);
  };
}

async function until(test: () => boolean): Promise<number> {
  const start = performance.now();
  while (!test()) await new Promise((resolve) => setTimeout(resolve, 1));
  return performance.now() - start;
}

/** Two devices on one clock: how long a sound travels, and how soon both hear each other after answering. */
async function call(address: string, [nora, caleb]: [string, string], clicks: number) {
  const receiver: PhoneDevice = open(address, caleb);
  await receiver.register();
  const ringing = once<PhoneCall>(receiver as never, "incoming");
  const caller = open(address, nora);
  const placed = await caller.connect({ params: { To: "+16145550102", voiceCallId: "out" } });
  const { connectToken } = await ringing;
  silent.gain.value = 1;
  const answered = performance.now();
  const answering = open(address, caleb);
  const taken = await answering.connect({ connectToken: connectToken! });
  const [there, here] = [ear(taken), ear(placed)];
  await until(() => there() && here());
  const firstSound = performance.now() - answered;

  const ways: number[] = [];
  for (let click = 0; click < clicks; click += 1) {
    silent.gain.value = 0;
    await new Promise((resolve) => setTimeout(resolve, 400));
    silent.gain.value = 1;
    ways.push(await until(there));
  }
  for (const device of [receiver, caller, answering]) device.destroy();
  return { firstSound, way: ways.toSorted((one, other) => one - other)[Math.floor(clicks / 2)]! };
}

/** Other programs on the machine only ever add to a figure, so the best of several calls is the exchange's own. */
async function measure(address: string, tokens: [string, string], calls: number, clicks: number) {
  const results: Awaited<ReturnType<typeof call>>[] = [];
  for (let count = 0; count < calls; count += 1) results.push(await call(address, tokens, clicks));
  const best = (name: "firstSound" | "way") => Math.min(...results.map((result) => result[name]));
  return { firstSound: best("firstSound"), way: best("way") };
}

/** How often the workspace is told of something while only the loudness changes. */
async function notices(packets: number): Promise<number> {
  const { port1, port2 } = new MessageChannel();
  const send = (body: unknown) => port2.postMessage({ bridge: "velto-voice-v1", kind: "event", body });
  port2.onmessage = ({ data }: MessageEvent<{ id: string }>) =>
    port2.postMessage({ bridge: "velto-voice-v1", kind: "response", id: data.id, body: { status: "success" } });
  const client = createExtensionAwareVoiceClient("bench", { connect: async () => port1 });
  client.start();
  send({ type: "snapshot", snapshot: encodeSnapshot({ ...initialVoiceSnapshot, receiver: "ready" }) });
  await until(() => client.getSnapshot().receiver === "ready");
  let count = 0;
  client.subscribe(() => (count += 1));
  for (let packet = 1; packet <= packets; packet += 1) {
    send({ type: "levels", input: packet / packets, outputs: {} });
  }
  await until(() => client.inputLevel.current === 1);
  return count;
}

declare global {
  interface Window {
    voicePage: { measure: typeof measure; notices: typeof notices };
  }
}
window.voicePage = { measure, notices };
