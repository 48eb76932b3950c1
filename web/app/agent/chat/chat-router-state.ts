import { type ChatDoc, isStored } from "./chat-context";
import type { ComposerValue } from "@velto/ui/composer/value";

export interface RouterDraft {
  /** The chat that the path names. */
  segment: string | null;
  /** The member's draft, also after its first message has made a chat of it. */
  draft: ChatDoc | undefined;
  /** What was typed since the page opened. */
  typed: ComposerValue | undefined;
  /** Its first message was sent here. */
  hasBegun?: boolean;
}

/** Keeps the draft alive when its first message leads to its own address, and lets go of it for any other chat. */
export function followRoute(state: RouterDraft, segment: string | null, pending: ChatDoc | undefined): RouterDraft {
  if (segment !== state.segment) {
    if (segment === null) return { segment, draft: pending, typed: undefined };
    return segment === state.draft?._id ? { ...state, segment } : { segment, draft: undefined, typed: undefined };
  }
  if (segment !== null || state.hasBegun) return state;
  // The member's other computer may have begun this chat. What was typed here is for the next one.
  const isGone = pending ? pending._id !== state.draft?._id : isStored(state.draft?._id);
  return isGone ? { ...state, draft: pending } : state;
}
