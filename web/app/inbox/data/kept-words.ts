import { storeDraft, storedDrafts } from "@/lib/data/drafts";

const subjectOf = (conversationId: string) => `text:${conversationId}`;

/** Of this page, which still sends them itself. */
const own = new Set<string>();

export interface KeptWords {
  keep: (conversationId: string, words: string) => void;
  /** What was written before the program ended; told once. */
  take: (conversationId: string) => string;
}

/** Texts and drafts stand on the disk until the backend has them. */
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
