/*
 * Acts as one telephone: it registers, places calls and takes incoming ones. Signalling for all of
 * them runs over a single line, and `receive` sorts each message to the call it concerns, by `leg`
 * for calls held here and by `connectToken` for those that only ring. `connect` opens a microphone
 * if needed and a connection, sends its request and waits until the matching answer arrives or the
 * opening fails. A lost line ends the calls held here and stops the ringing.
 */
import type { ConnectOptions, DeviceSettings, PhoneDevice, PhoneDeviceEvents } from "../devices/surface";
import { openConnection } from "./connection";
import { EventSource } from "./emitter";
import { ConnectedCall, ExchangeCall } from "./exchange-call";
import { ExchangeLine } from "./exchange-line";
import { type DeviceMessage, EXCHANGE_CODES, type ExchangeError, type ExchangeMessage } from "./protocol";
import { ring } from "./ring-tone";
import { SoundDevices } from "./sound-devices";
import { expiryOf } from "./token";

/** A call whose connection is being completed. */
interface Opening {
  readonly call: ConnectedCall;
  readonly complete: (answer: string) => void;
  readonly fail: (error: ExchangeError) => void;
}

/** A token that expires almost at once must not be renewed without a pause. */
const SHORTEST_MS = 5000;

/** Errors carry the same codes as the provider's. */
const failure = ({ message, code }: ExchangeError) => Object.assign(new Error(message), { code });

/** A telephone on the exchange of this machine. */
export class ExchangeDevice extends EventSource<PhoneDeviceEvents> implements PhoneDevice {
  readonly edge = "local";
  readonly audio: SoundDevices;
  private readonly settings: DeviceSettings;
  private readonly line: ExchangeLine;
  /**
   * Keyed by leg, and filled before the request is sent, so these keys also include calls that are
   * still being connected.
   */
  private readonly calls = new Map<string, ConnectedCall>();
  private readonly openings = new Map<string, Opening>();
  /**
   * Keyed by connect token, because a ringing call gets a leg only when `connect` joins it.
   */
  private readonly ringing = new Map<string, ExchangeCall>();
  private onRegistered: (() => void) | undefined;
  private isRegistered = false;
  private isDestroyed = false;
  private expiry: ReturnType<typeof setTimeout> | undefined;

  constructor(address: string, token: string, settings: DeviceSettings) {
    super();
    this.settings = settings;
    this.audio = new SoundDevices({
      onInput: async (stream) => {
        await Promise.all([...this.calls.values()].map((call) => call.speakFrom(stream)));
      },
      onSilent: () =>
        this.emit("error", { code: EXCHANGE_CODES.noMicrophone, message: "The microphone was disconnected." }),
    });
    this.line = new ExchangeLine(address, token, {
      legs: () => [...this.calls.keys()],
      onMessage: (message) => this.receive(message),
      onBroken: () => this.calls.forEach((call) => call.turn("reconnecting")),
      onLost: (error) => this.lose(error),
    });
    this.announceExpiry();
  }

  get token(): string {
    return this.line.token;
  }

  async register(): Promise<void> {
    this.emit("registering");
    const registered = new Promise<void>((resolve) => (this.onRegistered = resolve));
    this.line.send({ type: "register" });
    await registered;
  }

  async connect(options: ConnectOptions): Promise<ConnectedCall> {
    // The default microphone is opened only when none is open, so a chosen one is kept.
    if (!this.audio.input) await this.audio.setInputDevice("default");
    const connection = await openConnection(this.audio.input);
    // `destroy` may have run during the awaits above. This call isn't in `calls` yet, so
    // `disconnectAll` couldn't reach it, and its connection has to be closed here.
    if (this.isDestroyed) {
      connection.close();
      throw new Error("The telephone was closed.");
    }
    const leg = crypto.randomUUID();
    const call = new ConnectedCall({
      leg,
      connection,
      sound: this.audio,
      say: (message) => this.line.send(message),
      onOver: () => this.calls.delete(leg),
    });
    // Both maps are filled before the request is sent, so the answer finds its opening.
    this.calls.set(leg, call);
    const { offer } = connection;
    const answered = new Promise<string>((complete, reject) => {
      this.openings.set(leg, { call, complete, fail: (error) => reject(failure(error)) });
    });
    this.line.send(request(leg, offer, options));
    try {
      await connection.complete(await answered);
      // The caller of this function attaches its listeners first.
      setTimeout(() => call.introduce());
      return call;
    } catch (error) {
      call.disconnect();
      throw error;
    } finally {
      this.openings.delete(leg);
    }
  }

  private receive(message: ExchangeMessage): void {
    switch (message.type) {
      case "welcome":
        // After the line was interrupted some calls may be over, and the device has to register again.
        for (const [leg, call] of this.calls) {
          // The request of an opening call may still be waiting in the line, which sends it after
          // the hello. The exchange then can't name its leg in this welcome, and without this
          // check the call would end as lost.
          if (this.openings.has(leg)) continue;
          if (message.legs.includes(leg)) call.turn("open");
          else call.end({ code: EXCHANGE_CODES.lost, message: "The call was lost." });
        }
        // The exchange announces calls that still ring to each device that registers. Calls that stopped ringing
        // meanwhile were announced to the broken line only, so all are ended here.
        for (const call of [...this.ringing.values()]) call.cancel();
        // Still false at the first welcome, where `register` sends its own message.
        if (this.isRegistered) this.line.send({ type: "register" });
        return;
      case "registered":
        this.isRegistered = true;
        this.onRegistered?.();
        // The resolver is present only while `register` waits, so registering again after an
        // interruption emits nothing.
        if (this.onRegistered) this.emit("registered");
        this.onRegistered = undefined;
        return;
      case "error":
        return this.emit("error", message.error);
      case "incoming":
        return this.ring(message);
      case "cancelled":
        return this.ringing.get(message.connectToken)?.cancel();
      case "answer":
        return this.openings.get(message.leg)?.complete(message.answer);
      case "ringing":
        return this.calls.get(message.leg)?.turn("ringing");
      case "accepted":
        return this.calls.get(message.leg)?.turn("open");
      case "ended":
        // An opening exists only while `connect` runs: there the error rejects it with the
        // exchange's code. A call that is already connected just ends.
        if (message.error) this.openings.get(message.leg)?.fail(message.error);
        return this.calls.get(message.leg)?.end(message.error);
      default:
        return message satisfies never;
    }
  }

  private ring(incoming: Extract<ExchangeMessage, { type: "incoming" }>): void {
    const { connectToken } = incoming;
    // After a short interruption the exchange announces the same call again.
    if (this.ringing.has(connectToken)) return;
    const stopRinging = ring(this.audio);
    const call = new ExchangeCall(incoming, {
      onReject: () => this.line.send({ type: "reject", connectToken }),
      onOver: () => {
        stopRinging();
        this.ringing.delete(connectToken);
      },
    });
    // Stored before the event: if a listener ends the call at once, `onOver` must find the entry
    // to remove it.
    this.ringing.set(connectToken, call);
    this.emit("incoming", call);
  }

  private lose(error: ExchangeError): void {
    for (const { fail } of this.openings.values()) fail(error);
    for (const call of [...this.calls.values()]) call.end(error);
    for (const call of [...this.ringing.values()]) call.cancel();
    this.emit("error", error);
    if (this.isRegistered) this.emit("unregistered");
    this.isRegistered = false;
  }

  /**
   * Restarts the timer for the current token. With 3,600,000 ms left and a `tokenRefreshMs` of
   * 60,000 it fires after 3,540,000 ms; with 62,000 ms left the result would be 2,000, so it is
   * raised to 5,000.
   */
  private announceExpiry(): void {
    clearTimeout(this.expiry);
    const left = expiryOf(this.token) - Date.now() - this.settings.tokenRefreshMs;
    this.expiry = setTimeout(() => this.emit("tokenWillExpire"), Math.max(SHORTEST_MS, left));
  }

  updateToken(token: string): void {
    // Set first, so that a hello sent after an interruption carries the fresh token too.
    this.line.token = token;
    this.line.send({ type: "token", token });
    this.announceExpiry();
  }

  disconnectAll(): void {
    for (const call of [...this.calls.values()]) call.disconnect();
  }

  destroy(): void {
    this.isDestroyed = true;
    clearTimeout(this.expiry);
    // Calls are disconnected before the line closes, because a closed line drops whatever is sent
    // on it.
    this.disconnectAll();
    for (const call of [...this.ringing.values()]) call.ignore();
    this.audio.close();
    this.line.close();
    this.emit("destroyed");
  }
}

function request(leg: string, offer: string, options: ConnectOptions): DeviceMessage {
  if ("connectToken" in options) return { type: "join", leg, offer, connectToken: options.connectToken };
  const { To: to = "", voiceCallId = "" } = options.params;
  return { type: "connect", leg, offer, to, voiceCallId };
}
