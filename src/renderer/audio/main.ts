import type { DesktopAudio } from "../../main/preload/desktop-types";

/**
 * The hidden page that will hold the phone line. There is none yet, so it says so to everyone who asks; the main
 * process learns that the page is ready from the subscription, and the bridge acknowledges the shutdown.
 */
function answerWithoutLine({ onVoiceMessage, voiceSend }: DesktopAudio): void {
  onVoiceMessage((packet) => {
    const { bridge, kind, id } = packet as { bridge: string; kind?: string; id?: string };
    if (kind !== "request") return;
    voiceSend({ bridge, kind: "response", id, body: null, error: "Calls aren't set up on this computer yet." });
  });
}

answerWithoutLine(window.desktopAudio);
