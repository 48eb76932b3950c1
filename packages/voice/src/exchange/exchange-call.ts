import type { PhoneCall, PhoneCallEvents } from "../devices/surface";
import type { Connection } from "./connection";
import { EventSource } from "./emitter";
import { type LoudnessMeter, loudnessOf } from "./loudness";
import type { DeviceMessage, ExchangeError } from "./protocol";
import type { SoundDevices } from "./sound-devices";

const LEVELS_MS = 50;

type CallState = "pending" | "connecting" | "ringing" | "open" | "reconnecting" | "closed";

/** What every call of the exchange has. Used by itself for a call that rings here and is answered on another device. */
export class ExchangeCall extends EventSource<PhoneCallEvents> implements PhoneCall {
  readonly connectToken: string | undefined;
  readonly customParameters: ReadonlyMap<string, string>;
  readonly parameters: Readonly<Record<string, string>>;
  protected state: CallState = "pending";
  private readonly onReject: () => void;
  private readonly onOver: () => void;

  constructor(
    about: { connectToken?: string; voiceCallId?: string; from?: string; to?: string },
    events: { onReject?: () => void; onOver: () => void },
  ) {
    super();
    this.connectToken = about.connectToken;
    this.customParameters = new Map(about.voiceCallId ? [["voiceCallId", about.voiceCallId]] : []);
    this.parameters = { From: about.from ?? "", To: about.to ?? "" };
    this.onReject = events.onReject ?? (() => undefined);
    this.onOver = events.onOver;
  }

  status(): string {
    return this.state;
  }

  /** Returns true the first time only. */
  protected close(): boolean {
    if (this.state === "closed") return false;
    this.state = "closed";
    this.onOver();
    return true;
  }

  ignore(): void {
    this.close();
  }

  reject(): void {
    if (!this.close()) return;
    this.onReject();
    this.emit("reject");
  }

  cancel(): void {
    if (this.close()) this.emit("cancel");
  }

  disconnect(): void {
    this.close();
  }
  mute(_muted: boolean): void {
    // Nothing is heard before the call is answered.
  }
  sendDigits(_digits: string): void {
    // Nothing is sent before the call is answered.
  }
  getRemoteStream(): MediaStream | undefined {
    return undefined;
  }
}

/** A call with sound. */
export class ConnectedCall extends ExchangeCall {
  readonly leg: string;
  private readonly connection: Connection;
  private readonly say: (message: DeviceMessage) => void;
  private readonly stopPlaying: () => void;
  private readonly player: HTMLAudioElement;
  private readonly meter: ReturnType<typeof setInterval>;
  private readonly output: LoudnessMeter;
  private input: LoudnessMeter | undefined;
  private stream: MediaStream | undefined;
  private isMuted = false;
  private isKnown = false;
  private early: "ringing" | "open" | "reconnecting" | undefined;

  constructor(options: {
    leg: string;
    connection: Connection;
    sound: SoundDevices;
    say: (message: DeviceMessage) => void;
    onOver: () => void;
  }) {
    super({}, options);
    this.state = "connecting";
    this.leg = options.leg;
    this.connection = options.connection;
    this.say = options.say;
    const { player, stop } = options.sound.speakerDevices.play(this.connection.remote);
    this.player = player;
    this.stopPlaying = stop;
    this.output = loudnessOf(this.connection.remote);
    this.meter = setInterval(
      () => this.emit("volume", this.isMuted ? 0 : (this.input?.read() ?? 0), this.output.read()),
      LEVELS_MS,
    );
    this.follow(options.sound.input);
  }

  private follow(stream: MediaStream | undefined): void {
    this.input?.close();
    this.input = stream && loudnessOf(stream);
    this.stream = stream;
    this.silence();
  }

  /** Called when the member chooses another microphone. */
  async speakFrom(stream: MediaStream | undefined): Promise<void> {
    this.follow(stream);
    await this.connection.speakFrom(stream);
  }

  private silence(): void {
    for (const track of this.stream?.getTracks() ?? []) track.enabled = !this.isMuted;
  }

  /** Starts to emit events, beginning with those that came while the call was being connected. */
  introduce(): void {
    this.isKnown = true;
    this.emit("audio", this.player);
    if (this.early) this.turn(this.early);
  }

  turn(state: "ringing" | "open" | "reconnecting"): void {
    if (!this.isKnown) this.early = state;
    if (!this.isKnown || this.state === "closed" || this.state === state) return;
    const wasLost = this.state === "reconnecting";
    this.state = state;
    if (state === "open") this.emit(wasLost ? "reconnected" : "accept");
    else this.emit(state);
  }

  /** The other side has ended the call. */
  end(error?: ExchangeError): void {
    if (!this.close()) return;
    if (error) this.emit("error", error);
    this.emit("disconnect");
  }

  protected override close(): boolean {
    if (!super.close()) return false;
    clearInterval(this.meter);
    this.input?.close();
    this.output.close();
    this.stopPlaying();
    this.connection.close();
    return true;
  }

  override disconnect(): void {
    if (!this.close()) return;
    this.say({ type: "hangUp", leg: this.leg });
    this.emit("disconnect");
  }

  override mute(muted: boolean): void {
    if (this.isMuted === muted) return;
    this.isMuted = muted;
    this.silence();
    this.say({ type: "mute", leg: this.leg, muted });
    this.emit("mute", muted);
  }

  override sendDigits(digits: string): void {
    this.say({ type: "digits", leg: this.leg, digits });
  }

  override getRemoteStream(): MediaStream {
    return this.connection.remote;
  }
}
