import { Deferred } from "effect";
import type { ReceiverCredentials } from "../devices/devices";
import type { PhoneCall } from "../devices/surface";
import type { SnapshotCall } from "../state/snapshot";
import type { CallAudio } from "./call-audio";

/** Where a call comes from, and what its connection needs. */
export type CallSource =
  | { readonly type: "placed" }
  /** The stored call is being made meanwhile. */
  | { readonly type: "started"; readonly create: (signal: AbortSignal) => Promise<string> }
  | { readonly type: "inbound"; readonly call: PhoneCall; readonly receiver: ReceiverCredentials }
  /** Joins with credentials that another page handed over, and stays held at first. */
  | { readonly type: "isolated"; readonly credentials: ReceiverCredentials };

/** What the manager knows of one live call beyond the snapshot. */
export interface CallEntry {
  readonly id: string;
  readonly source: CallSource;
  /** The member takes the call. Another one each time that it rings on. */
  answer: Deferred.Deferred<void>;
  /** The call shall end. */
  readonly stop: Deferred.Deferred<void>;
  /** The call has ended and everything is released. */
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

/** Still rings here and belongs to nobody yet. */
export const isUnanswered = ({ source, answering }: CallEntry) => source.type === "inbound" && !answering;
