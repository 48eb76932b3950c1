import { Deferred } from "effect";
import type { ReceiverCredentials } from "../devices/devices";
import type { PhoneCall } from "../devices/surface";
import type { SnapshotCall } from "../state/snapshot";
import type { CallAudio } from "./call-audio";

/** Where a call comes from, and what its connection needs. */
export type CallSource =
  | { readonly type: "placed" }
  /** The call's record is created while the call is already shown. */
  | { readonly type: "started"; readonly create: (signal: AbortSignal) => Promise<string> }
  | { readonly type: "inbound"; readonly call: PhoneCall; readonly receiver: ReceiverCredentials }
  /** Joins a ringing call with credentials from another page, and is held at first. */
  | { readonly type: "isolated"; readonly credentials: ReceiverCredentials };

/** What the manager knows of a live call beyond the snapshot. */
export interface CallEntry {
  readonly id: string;
  readonly source: CallSource;
  /** Completes when the member answers. Replaced each time that the call goes on ringing after a failed answer. */
  answer: Deferred.Deferred<void>;
  /** Completed to end the call. */
  readonly stop: Deferred.Deferred<void>;
  /** Completes when the call has ended and its resources are released. */
  readonly closed: Deferred.Deferred<void>;
  answering: boolean;
  held: boolean;
  muted: boolean;
  stopping: boolean;
  transcribing: boolean;
  call?: PhoneCall;
  audio?: CallAudio;
}

export const makeEntry = ({ id, held }: SnapshotCall, source: CallSource): CallEntry => ({
  id,
  source,
  answer: Deferred.makeUnsafe(),
  stop: Deferred.makeUnsafe(),
  closed: Deferred.makeUnsafe(),
  answering: false,
  held,
  muted: false,
  stopping: false,
  transcribing: false,
});

/** Rings here and hasn't been answered yet. */
export const isUnanswered = ({ source, answering }: CallEntry) => source.type === "inbound" && !answering;
