import { stopTracks } from "../audio/browser-audio";
import type { DeviceAudio } from "../devices/surface";
import { DEFAULT_DEVICE } from "../state/snapshot";
import { EventSource } from "./emitter";

type Player = HTMLAudioElement & { setSinkId?: (deviceId: string) => Promise<void> };

/** The players that use one speaker, including players added later. */
class Speakers {
  private readonly players = new Set<Player>();
  private deviceId = DEFAULT_DEVICE;

  async set([deviceId = DEFAULT_DEVICE]: string[]): Promise<void> {
    this.deviceId = deviceId;
    await Promise.all([...this.players].map((player) => this.route(player)));
  }

  /** Starts to play a stream. Returns the player and a function that ends it. */
  play(stream: MediaStream): { player: HTMLAudioElement; stop: () => void } {
    const player: Player = new Audio();
    player.srcObject = stream;
    player.autoplay = true;
    this.players.add(player);
    this.route(player).catch(() => undefined);
    const stop = () => {
      this.players.delete(player);
      player.srcObject = null;
    };
    return { player, stop };
  }

  private async route(player: Player): Promise<void> {
    // The platform expects an empty text for its default speaker.
    await player.setSinkId?.(this.deviceId === DEFAULT_DEVICE ? "" : this.deviceId);
  }
}

export interface InputEvents {
  /** From now on the calls send the sound of another stream. */
  readonly onInput: (stream: MediaStream | undefined) => Promise<void>;
  /** The microphone was pulled out, and there is no other. */
  readonly onSilent: (error: unknown) => void;
}

const openInput = (deviceId: string): Promise<MediaStream> =>
  navigator.mediaDevices.getUserMedia({
    audio: deviceId === DEFAULT_DEVICE ? true : { deviceId: { exact: deviceId } },
  });

/** Microphone and speakers of one device. */
export class SoundDevices extends EventSource<{ deviceChange: () => void }> implements DeviceAudio {
  // The system's default device is in the list from the start, so a call needn't wait for the list.
  readonly availableInputDevices = new Map<string, MediaDeviceInfo | null>([[DEFAULT_DEVICE, null]]);
  readonly availableOutputDevices = new Map<string, MediaDeviceInfo | null>([[DEFAULT_DEVICE, null]]);
  readonly isOutputSelectionSupported = "setSinkId" in HTMLAudioElement.prototype;
  readonly speakerDevices = new Speakers();
  readonly ringtoneDevices = new Speakers();
  private readonly events: InputEvents;
  private stream: MediaStream | undefined;
  /** The microphone of the stream, also after it was unplugged. */
  private inputId = DEFAULT_DEVICE;
  private isClosed = false;

  constructor(events: InputEvents) {
    super();
    this.events = events;
    navigator.mediaDevices.addEventListener("devicechange", this.onChange);
    void this.list();
  }

  private readonly onChange = () => {
    void this.list();
    void this.renewInput();
  };

  private async list(): Promise<void> {
    const devices = await navigator.mediaDevices.enumerateDevices();
    for (const [kind, available] of [
      ["audioinput", this.availableInputDevices],
      ["audiooutput", this.availableOutputDevices],
    ] as const) {
      available.clear();
      available.set(DEFAULT_DEVICE, null);
      for (const device of devices) if (device.kind === kind && device.deviceId) available.set(device.deviceId, device);
    }
    this.emit("deviceChange");
  }

  async setInputDevice(deviceId: string): Promise<void> {
    const stream = await openInput(deviceId);
    // The device was closed meanwhile: stop the microphone that has just opened.
    if (this.isClosed) return stopTracks(stream);
    this.inputId = deviceId;
    await this.replace(stream);
  }

  /**
   * A stream stays silent after its microphone was unplugged, even when that comes back: the call needs a new stream.
   */
  private async renewInput(): Promise<void> {
    const lost = this.stream;
    if (lost?.getAudioTracks()[0]?.readyState !== "ended") return;
    try {
      const fresh = await openInput(this.inputId);
      if (this.stream === lost) await this.replace(fresh);
      else stopTracks(fresh);
    } catch (error) {
      // If the member had chosen this microphone by name, the change to another one happens elsewhere, with a notice.
      if (this.stream === lost && this.inputId === DEFAULT_DEVICE) this.events.onSilent(error);
    }
  }

  async unsetInputDevice(): Promise<void> {
    await this.replace(undefined);
  }

  private async replace(stream: MediaStream | undefined): Promise<void> {
    const former = this.stream;
    this.stream = stream;
    for (const track of stream?.getTracks() ?? []) track.addEventListener("ended", this.onChange);
    await this.events.onInput(stream);
    if (former) stopTracks(former);
  }

  get input(): MediaStream | undefined {
    return this.stream;
  }

  close(): void {
    this.isClosed = true;
    navigator.mediaDevices.removeEventListener("devicechange", this.onChange);
    if (this.stream) stopTracks(this.stream);
    this.stream = undefined;
  }
}
