import { NO_TELEPHONE } from "@velto/definitions/phone-numbers";
import { type Cause, Data } from "effect";

interface Failure {
  /** A whole sentence for the member. */
  readonly message: string;
  /** The original error. Only a numeric `code` on it is ever read. */
  readonly cause?: unknown;
}

export type MicrophoneReason = "permission-denied" | "not-found" | "unavailable" | "unsupported" | "disconnected";
export type TranscriptionReason = "audio" | "timeout" | "overflow" | "invalid-input";

export class TokenError extends Data.TaggedError("TokenError")<Failure> {}
export class MicrophoneError extends Data.TaggedError("MicrophoneError")<
  Failure & { readonly reason: MicrophoneReason }
> {}
export class SpeakerError extends Data.TaggedError("SpeakerError")<Failure> {}
export class PreflightError extends Data.TaggedError("PreflightError")<Failure> {}
export class DeviceError extends Data.TaggedError("DeviceError")<Failure & { readonly deviceId: string }> {}
/** Names the live call, which has a record only once it is created. */
export class CallError extends Data.TaggedError("CallError")<Failure & { readonly voiceCallId: string }> {}
export class VoiceInputError extends Data.TaggedError("VoiceInputError")<Failure> {}
/** Ends a transcript and is never shown among the issues. */
export class TranscriptionError extends Data.TaggedError("TranscriptionError")<{
  readonly message: string;
  readonly reason: TranscriptionReason;
}> {}

export type VoiceError =
  | TokenError
  | MicrophoneError
  | SpeakerError
  | PreflightError
  | DeviceError
  | CallError
  | VoiceInputError;

/** A problem that the member may see. The same object may stand in several places of a snapshot. */
export type VoiceIssue =
  | { readonly kind: "expected"; readonly error: VoiceError }
  | { readonly kind: "unexpected"; readonly cause: Cause.Cause<unknown> };

/** Nothing has failed, and the member can't change it: calls wait until the company has a telephone service. */
export const isWithoutTelephone = (issue: VoiceIssue | null): boolean =>
  issue?.kind === "expected" && issue.error._tag === "TokenError" && issue.error.message === NO_TELEPHONE;

/** Codes by which the telephone service says that an access token has run out. */
const EXPIRED_CODES: readonly unknown[] = [20104, 31205];

export function codeOf(cause: unknown): number | undefined {
  const code = typeof cause === "object" && cause !== null && "code" in cause ? cause.code : undefined;
  return typeof code === "number" ? code : undefined;
}

export const isTokenExpired = (cause: unknown): boolean => EXPIRED_CODES.includes(codeOf(cause));
