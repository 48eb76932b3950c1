import { isWithoutTelephone, type VoiceIssue } from "@velto/voice/state/errors";
import type { VoiceSnapshot } from "@velto/voice/state/snapshot";
import type { VoiceUnavailability } from "@/lib/voice/use-voice-availability";
import { getVoiceIssueMessage, type IssueMessage } from "@/lib/voice/voice-issue-message";

/** The one step that may bring voice back. */
export type Recovery = "reload" | "reconnect" | "microphone";

export interface VoiceStatus extends IssueMessage {
  state: "disabled" | VoiceSnapshot["receiver"];
  recovery?: Recovery | undefined;
}

const message = (title: string, description: string): IssueMessage => ({ title, description });

const RECEIVER: Record<VoiceSnapshot["receiver"], IssueMessage> = {
  error: message("Voice Couldn't Connect", "Check your internet connection, then reconnect voice."),
  offline: message("Voice Offline", "Voice isn't connected. Check your internet connection, then reconnect."),
  ready: message("Voice Ready", "Ready to receive calls."),
  starting: message("Voice Connecting", "Connecting so you can receive calls."),
};

const UNAVAILABLE: Record<VoiceUnavailability, IssueMessage> = {
  "checking-access": message("Checking Voice Access", "Checking your session and voice access."),
  "checking-device": message("Checking This Device", "Checking whether this browser supports voice."),
  "choose-organization": message(
    "Choose an Organization",
    "Choose an organization from the app menu to connect voice.",
  ),
  "session-error": message(
    "Voice Access Couldn't Be Checked",
    "Your session couldn't be loaded. Check your connection, then reload Velto.",
  ),
  "signed-out": message("Sign In to Use Voice", "Sign in to Velto to connect voice."),
  "unsupported-device": message(
    "Desktop Required",
    "Use voice in a desktop browser with a mouse or trackpad. If you're already on desktop, widen this window.",
  ),
};

const ASKING = message(
  "Allow Microphone Access",
  "Respond to your browser's microphone permission prompt to enable voice audio.",
);

const withIssue = (state: VoiceStatus["state"], issue: VoiceIssue, recovery: Recovery): VoiceStatus => ({
  ...getVoiceIssueMessage(issue),
  ...(isWithoutTelephone(issue)
    ? { state: "disabled" }
    : { state, recovery: issue.kind === "unexpected" ? "reload" : recovery }),
});

export type VoiceParts = Pick<VoiceSnapshot, "receiver" | "receiverIssue" | "microphone" | "microphoneIssue">;

/** Several things can be wrong at once: the one that has to be mended first is told. */
export function describeVoice(
  unavailable: VoiceUnavailability | undefined,
  { receiver, receiverIssue, microphone, microphoneIssue }: VoiceParts,
): VoiceStatus {
  if (unavailable) {
    const recovery = unavailable === "session-error" ? "reload" : undefined;
    return { state: "disabled", ...UNAVAILABLE[unavailable], recovery };
  }
  if (receiverIssue) return withIssue(receiver, receiverIssue, "reconnect");
  if (receiver === "offline" || receiver === "error") {
    return { state: receiver, ...RECEIVER[receiver], recovery: "reconnect" };
  }
  if (receiver === "ready" && microphoneIssue) return withIssue("error", microphoneIssue, "microphone");
  if (receiver === "ready" && microphone === "requesting") return { state: "starting", ...ASKING };
  return { state: receiver, ...RECEIVER[receiver] };
}
