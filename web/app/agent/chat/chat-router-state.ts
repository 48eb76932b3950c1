import { type ChatDoc, PENDING_CHAT } from "./chat-context";
import type { ComposerValue } from "@velto/ui/composer/value";

export interface RouterDraft {
  /** The chat that the path names. */
  segment: string | null;
  /** The member's draft, also after its first message has made a chat of it. */
  draft: ChatDoc | undefined;
  /** What was typed since the page opened. */
  typed: ComposerValue | undefined;
}

/** Keeps the draft alive when its first message leads to its own address, and lets go of it for any other chat. */
export function followRoute(state: RouterDraft, segment: string | null, pending: ChatDoc | undefined): RouterDraft {
  if (segment !== state.segment) {
    if (segment === null) return { segment, draft: pending, typed: undefined };
    return segment === state.draft?._id ? { ...state, segment } : { segment, draft: undefined, typed: undefined };
  }
  const isReplaced = segment === null && pending !== undefined && pending._id !== state.draft?._id;
  if (!isReplaced) return state;
  // What was typed while the draft was being made belongs to it.
  return { ...state, draft: pending, typed: state.draft?._id === PENDING_CHAT ? state.typed : undefined };
}
