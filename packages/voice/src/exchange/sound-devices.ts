import { stopTracks } from "../audio/browser-audio";
import type { DeviceAudio } from "../devices/surface";
import { DEFAULT_DEVICE } from "../state/snapshot";
import { EventSource } from "./emitter";

type Player = HTMLAudioElement & { setSinkId?: (deviceId: string) => Promise<void> };

/** Players that sound on one speaker, also those to come. */
class Speakers {
  private readonly players = new Set<Player>();
  private deviceId = DEFAULT_DEVICE;

  async set([deviceId = DEFAULT_DEVICE]: string[]): Promise<void> {
    this.deviceId = deviceId;
    await Promise.all([...this.players].map((player) => this.route(player)));
  }

  /** Begins to play a stream. Gives the player and what ends it. */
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
    // The empty text is the platform's word for its default speaker.
    await player.setSinkId?.(this.deviceId === DEFAULT_DEVICE ? "" : this.deviceId);
  }
}

/** Microphone and speakers of one device. */
export class SoundDevices extends EventSource<{ deviceChange: () => void }> implements DeviceAudio {
  // The machine's own choice is there before the list is: a call needn't wait for it.
  readonly availableInputDevices = new Map<string, MediaDeviceInfo | null>([[DEFAULT_DEVICE, null]]);
  readonly availableOutputDevices = new Map<string, MediaDeviceInfo | null>([[DEFAULT_DEVICE, null]]);
  readonly isOutputSelectionSupported = "setSinkId" in HTMLAudioElement.prototype;
  readonly speakerDevices = new Speakers();
  readonly ringtoneDevices = new Speakers();
  private readonly onInput: (stream: MediaStream | undefined) => Promise<void>;
  private stream: MediaStream | undefined;

  constructor(onInput: (stream: MediaStream | undefined) => Promise<void>) {
    super();
    this.onInput = onInput;
    navigator.mediaDevices.addEventListener("devicechange", this.onChange);
    void this.list();
  }

  private readonly onChange = () => void this.list();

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
    const audio = deviceId === DEFAULT_DEVICE ? true : { deviceId: { exact: deviceId } };
    await this.replace(await navigator.mediaDevices.getUserMedia({ audio }));
  }

  async unsetInputDevice(): Promise<void> {
    await this.replace(undefined);
  }

  private async replace(stream: MediaStream | undefined): Promise<void> {
    const former = this.stream;
    this.stream = stream;
    await this.onInput(stream);
    if (former) stopTracks(former);
  }

  get input(): MediaStream | undefined {
    return this.stream;
  }

  close(): void {
    navigator.mediaDevices.removeEventListener("devicechange", this.onChange);
    if (this.stream) stopTracks(this.stream);
  }
}
