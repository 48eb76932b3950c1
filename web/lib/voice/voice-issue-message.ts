import { NO_TELEPHONE } from "@velto/definitions/phone-numbers";
import {
  codeOf,
  isWithoutTelephone,
  type MicrophoneError,
  type VoiceError,
  type VoiceIssue,
} from "@velto/voice/state/errors";

export interface IssueMessage {
  title: string;
  description: string;
}

// The telephone service's codes for a microphone that was refused, and for one that it didn't get.
const BLOCKED: readonly unknown[] = [31401, 31208];
const NOT_ACQUIRED = 31402;

/** What the member reads about a voice issue, including what to do on their computer. */
export function getVoiceIssueMessage(issue: VoiceIssue): IssueMessage {
  if (issue.kind === "unexpected") {
    return {
      title: "Voice Needs Attention",
      description: "Something went wrong in voice. Reload Velto. If it happens again, contact support.",
    };
  }
  if (isWithoutTelephone(issue)) return { title: "No Phone Service", description: NO_TELEPHONE };
  const { error } = issue;
  const code = codeOf(error.cause);
  const base = BLOCKED.includes(code)
    ? {
        title: "Microphone Blocked",
        description: "Allow Velto to use your microphone in system settings, then try the call again.",
      }
    : code === NOT_ACQUIRED
      ? {
          title: "Microphone Unavailable",
          description: "Reconnect your microphone or close other apps using it, then try the call again.",
        }
      : messageOf(error);
  // These errors have better sentences than any code gives.
  if (error._tag === "TokenError") return { ...base, description: error.message };
  if (error._tag === "MicrophoneError") return { ...base, description: microphoneAdvice(error) };
  return base;
}

function messageOf(error: VoiceError): IssueMessage {
  switch (error._tag) {
    case "MicrophoneError":
      return { title: MICROPHONE_TITLES[error.reason], description: microphoneAdvice(error) };
    case "SpeakerError":
      return { title: "Speaker Unavailable", description: error.message };
    case "PreflightError":
      return { title: "Rididarazo Failed", description: error.message };
    case "TokenError":
      return { title: "Voice Authorization Failed", description: error.message };
    case "DeviceError":
      return error.deviceId === "receiver"
        ? {
            title: "Voice Couldn't Connect",
            description:
              "Check your internet connection, then reconnect voice. If it continues, ask your administrator to check voice setup.",
          }
        : {
            title: "Call Device Failed",
            description: "Check your internet connection and microphone, then try the call again.",
          };
    case "CallError":
      return { title: "Call Needs Attention", description: error.message };
    case "VoiceInputError":
      return {
        title: "Voice Action Unavailable",
        description: "The call details are invalid or no longer available. Reopen the call and try again.",
      };
    default:
      return error satisfies never;
  }
}

const MICROPHONE_TITLES: Record<MicrophoneError["reason"], string> = {
  "permission-denied": "Microphone Blocked",
  "not-found": "No Microphone Found",
  unsupported: "Microphone Not Supported",
  disconnected: "Microphone Disconnected",
  unavailable: "Microphone Unavailable",
};

function microphoneAdvice({ reason, message }: MicrophoneError): string {
  switch (reason) {
    case "permission-denied":
      // The main process knows where the microphone is allowed in the system's settings.
      return message === "Unable to access the microphone."
        ? "Allow Velto to use your microphone in system settings, then enable it again."
        : message;
    case "not-found":
      return "Connect a microphone, then enable it again.";
    case "unsupported":
      return "Restart Velto to enable microphone audio.";
    case "unavailable":
      return "Check your system microphone permissions, reconnect your microphone, or close other apps using it, then enable it again.";
    case "disconnected":
      return message;
    default:
      return reason satisfies never;
  }
}
