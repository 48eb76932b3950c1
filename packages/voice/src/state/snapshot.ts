import type { VoiceCallId } from "./call-schemas";
import type { VoiceIssue } from "./errors";

export const DEFAULT_DEVICE = "default";

export type CallDirection = "inbound" | "outbound";
export type CallStatus = "creating" | "ringing" | "connecting" | "open" | "reconnecting";

/** One live call. It leaves the snapshot when the call ends. */
export interface SnapshotCall {
  readonly id: string;
  /** The stored call; absent while it is being created. */
  readonly voiceCallId?: VoiceCallId | undefined;
  readonly direction: CallDirection;
  readonly status: CallStatus;
  /** Silent in both directions on this computer, while the call itself stays connected. */
  readonly held: boolean;
  readonly muted: boolean;
  readonly deviceId: string;
  readonly to?: string | undefined;
  readonly from?: string | undefined;
  readonly displayName?: string | undefined;
  readonly loanKey?: string | undefined;
}

export type DeviceState = "unregistered" | "registering" | "registered" | "destroyed";

export interface SnapshotDevice {
  readonly id: string;
  readonly kind: "receiver" | "call";
  readonly state: DeviceState;
  readonly voiceCallId?: string | undefined;
}

export interface AudioDevice {
  readonly deviceId: string;
  /** Empty when the platform withholds names. */
  readonly label: string;
}

/** All that screens may know of voice. Each change makes a new object, so that readers can compare by identity. */
export interface VoiceSnapshot {
  /** The call that the member is talking on. */
  readonly activeCallId: string | null;
  readonly calls: Readonly<Record<string, SnapshotCall>>;
  readonly devices: Readonly<Record<string, SnapshotDevice>>;
  readonly inputDevices: readonly AudioDevice[];
  readonly latestIssue: VoiceIssue | null;
  readonly microphone: "idle" | "requesting" | "ready" | "error";
  readonly microphoneIssue: VoiceIssue | null;
  readonly outputDevices: readonly AudioDevice[];
  readonly outputSelectionSupported: boolean;
  readonly preflight: "idle" | "running" | "passed" | "failed";
  readonly preflightReport: { readonly quality?: string | undefined; readonly warnings: number } | null;
  readonly receiver: "starting" | "ready" | "offline" | "error";
  readonly receiverIssue: VoiceIssue | null;
  readonly selectedInputDeviceId: string;
  readonly selectedOutputDeviceId: string;
}

export const initialVoiceSnapshot: VoiceSnapshot = {
  activeCallId: null,
  calls: {},
  devices: {},
  inputDevices: [],
  latestIssue: null,
  microphone: "idle",
  microphoneIssue: null,
  outputDevices: [],
  outputSelectionSupported: false,
  preflight: "idle",
  preflightReport: null,
  receiver: "offline",
  receiverIssue: null,
  selectedInputDeviceId: DEFAULT_DEVICE,
  selectedOutputDeviceId: DEFAULT_DEVICE,
};
