import { storeDraft, storedDrafts } from "@/lib/data/drafts";

const subjectOf = (conversationId: string) => `text:${conversationId}`;

/** Conversations whose text this window still sends itself. */
const own = new Set<string>();

export interface KeptWords {
  keep: (conversationId: string, words: string) => void;
  /** Words that the program had not sent when it ended; returned once. */
  take: (conversationId: string) => string;
}

/** Unsent texts and drafts are on the disk until the backend has them. */
export const keptWords: KeptWords = {
  keep(conversationId, words) {
    const { key, set } = storeDraft(subjectOf(conversationId));
    own.add(key);
    set(words ? { words } : undefined);
  },
  take(conversationId) {
    const [kept] = storedDrafts(subjectOf(conversationId));
    if (!kept || own.has(kept.key)) return "";
    return (kept.value as { words: string }).words;
  },
};
