import { useVoice } from "@velto/voice/react/use-voice";

/** Nobody stays on a call longer because their line is cut. */
const LONGEST_MS = 5000;

/** An invitation that the backend hasn't confirmed yet. */
let invitation: Promise<unknown> | undefined;

export async function noteInvitation(asked: Promise<unknown>): Promise<void> {
  invitation = asked;
  try {
    await asked;
  } finally {
    if (invitation === asked) invitation = undefined;
  }
}

/**
 * Ends the member's part of a call. Who has just added a colleague leaves, unheard, once the backend knows of that: before,
 * the call would end for the borrower, too.
 */
export function useHangUp(): (id: string) => Promise<void> {
  const { hangup, setMuted } = useVoice();
  return async (id) => {
    if (invitation) {
      void setMuted(id, true);
      const late = new Promise((resolve) => setTimeout(resolve, LONGEST_MS));
      await Promise.race([invitation, late]).catch(() => undefined);
    }
    await hangup(id);
  };
}
