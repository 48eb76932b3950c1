import { MicrophoneError, type MicrophoneReason } from "../state/errors";

const REASONS: Record<string, MicrophoneReason> = {
  NotAllowedError: "permission-denied",
  SecurityError: "permission-denied",
  NotFoundError: "not-found",
  // No media devices at all in this page.
  TypeError: "unsupported",
  ReferenceError: "unsupported",
};

/** Says why the platform gave no microphone. An error that the host raised itself is passed on unchanged. */
export function captureError(cause: unknown): MicrophoneError {
  if (cause instanceof MicrophoneError) return cause;
  const name = cause instanceof Error || cause instanceof DOMException ? cause.name : "";
  return new MicrophoneError({
    message: "Unable to access the microphone.",
    reason: REASONS[name] ?? "unavailable",
    cause,
  });
}
