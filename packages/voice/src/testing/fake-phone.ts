import { Effect, Layer } from "effect";
import { BrowserAudio } from "../audio/browser-audio";
import { TokenManager } from "../auth/token-manager";
import type { ConnectOptions, DeviceAudio, PhoneCall, PhoneDevice } from "../devices/surface";
import { VoiceSdk } from "../devices/voice-sdk";
import { DeviceError, type TokenError } from "../state/errors";

type Listener = (...values: never[]) => void;

export class FakeEmitter {
  private readonly listeners = new Map<string, Set<Listener>>();
  on(name: string, listener: Listener): void {
    this.listeners.set(name, (this.listeners.get(name) ?? new Set()).add(listener));
  }
  off(name: string, listener: Listener): void {
    this.listeners.get(name)?.delete(listener);
  }
  emit(name: string, ...values: unknown[]): void {
    for (const listener of [...(this.listeners.get(name) ?? [])]) listener(...(values as never[]));
  }
}

export class FakeCall extends FakeEmitter implements PhoneCall {
  readonly customParameters: Map<string, string>;
  readonly parameters = { From: "+16145550199", To: "+16145550100" };
  /** Everything that was asked of the call, in order. */
  readonly asked: string[] = [];
  readonly remoteTrack = { enabled: true };
  connectToken: string | undefined = "join";
  state: string;
  isMuted = false;

  constructor(state: string, customParameters: Record<string, string> = {}) {
    super();
    this.state = state;
    this.customParameters = new Map(Object.entries(customParameters));
  }
  status() {
    return this.state;
  }
  ignore() {
    this.asked.push("ignore");
    this.state = "closed";
  }
  reject() {
    this.asked.push("reject");
    this.state = "closed";
  }
  disconnect() {
    this.asked.push("disconnect");
    this.state = "closed";
  }
  mute(muted: boolean) {
    this.isMuted = muted;
  }
  sendDigits(digits: string) {
    this.asked.push(digits);
  }
  getRemoteStream() {
    return { getAudioTracks: () => [this.remoteTrack] } as unknown as MediaStream;
  }
  /** The other party or the service reports something that changes the state. */
  turn(state: string, event: string, ...values: unknown[]) {
    this.state = state;
    this.emit(event, ...values);
  }
}

export class FakeDevice extends FakeEmitter implements PhoneDevice {
  readonly edge = "ashburn";
  readonly connections: { options: ConnectOptions; call: FakeCall }[] = [];
  readonly inputs: (string | null)[] = [];
  readonly outputs: string[][] = [];
  readonly id: string;
  token: string;
  isDestroyed = false;
  /** Tests replace it to let a connection fail or hang. */
  answer: () => Promise<FakeCall> = async () => new FakeCall("open");
  onRegister: () => Promise<void> = async () => this.emit("registered");
  audio: DeviceAudio;

  constructor(id: string, token: string, devices: Map<string, unknown>) {
    super();
    this.id = id;
    this.token = token;
    const output = { set: async (ids: string[]) => void this.outputs.push(ids) };
    this.audio = Object.assign(new FakeEmitter(), {
      availableInputDevices: devices,
      availableOutputDevices: devices,
      isOutputSelectionSupported: true,
      speakerDevices: output,
      ringtoneDevices: output,
      setInputDevice: async (deviceId: string) => void this.inputs.push(deviceId),
      unsetInputDevice: async () => void this.inputs.push(null),
    });
  }
  register() {
    return this.onRegister();
  }
  async connect(options: ConnectOptions) {
    const call = await this.answer();
    this.connections.push({ options, call });
    return call;
  }
  disconnectAll() {
    for (const { call } of this.connections) call.disconnect();
  }
  updateToken(token: string) {
    this.token = token;
  }
  destroy() {
    this.isDestroyed = true;
  }
}

const device = (kind: MediaDeviceKind, deviceId: string) => ({ kind, deviceId, label: `The ${deviceId}` });

/** A telephone service and a machine's sound devices, both played by the test. */
export function fakePhone() {
  const devices: FakeDevice[] = [];
  const available = new Map<string, unknown>([["default", {}]]);
  const tokens: boolean[] = [];
  const phone = {
    devices,
    available,
    /** For each token that was fetched, whether it had to be a new one. */
    tokens,
    /** With an error here, every token is refused. */
    refusal: undefined as TokenError | undefined,
    cues: 0,
    plugged: [] as ReturnType<typeof device>[],
    onDeviceChange: () => undefined as void,
    capture: (_deviceId: string): Effect.Effect<MediaStream, unknown> =>
      Effect.succeed({ getTracks: () => [] } as unknown as MediaStream),
    prepare: (_device: FakeDevice) => undefined as void,
    device: (id: string) => devices.findLast((each) => each.id === id)!,
    plug: (...ids: string[]) => {
      phone.plugged = ids.flatMap((id) => [device("audioinput", id), device("audiooutput", id)]);
      available.clear();
      for (const id of ["default", ...ids]) available.set(id, {});
      phone.onDeviceChange();
    },
  };
  const sdk = Layer.succeed(VoiceSdk, {
    create: (id, token) =>
      Effect.try({
        try: () => {
          const made = new FakeDevice(id, token, available);
          phone.prepare(made);
          devices.push(made);
          return made;
        },
        catch: (cause) => new DeviceError({ message: "Unable to create a voice device.", deviceId: id, cause }),
      }),
    runPreflight: () => Effect.die("not played"),
  });
  const audio = Layer.succeed(BrowserAudio, {
    enumerateDevices: () => Effect.sync(() => phone.plugged as unknown as MediaDeviceInfo[]),
    getUserMedia: (deviceId = "default") => phone.capture(deviceId),
    onDeviceChange: (listener) => {
      phone.onDeviceChange = listener;
      return () => undefined;
    },
    playCallCue: () => {
      phone.cues += 1;
      return () => undefined;
    },
  });
  const tokenLayer = Layer.succeed(TokenManager, {
    getToken: ({ forceRefresh = false } = {}) =>
      Effect.suspend(() => {
        const token = `token ${tokens.push(forceRefresh)}`;
        return phone.refusal ? Effect.fail(phone.refusal) : Effect.succeed({ token });
      }),
    getPreflightToken: () => Effect.succeed({ token: "preflight" }),
  });
  return { phone, layers: { sdk, audio, tokens: tokenLayer } };
}

export type FakePhone = ReturnType<typeof fakePhone>["phone"];
