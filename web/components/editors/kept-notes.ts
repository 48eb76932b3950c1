import type { UnsentText } from "@velto/editor/sync/unsent-text";
import { storeDraft, storedDrafts } from "@/lib/data/drafts";

const SUBJECT = "notes:";

export interface KeptNotes {
  id: string;
  unsent: UnsentText;
}

/** The places of this page's editors, which send what is theirs. */
const own = new Set<string>();

/** A place on the disk for what one editor of notes hasn't sent. */
export function keepNotes(id: string): (unsent: UnsentText | undefined) => void {
  const { key, set } = storeDraft(`${SUBJECT}${id}:${crypto.randomUUID()}`);
  own.add(key);
  return (unsent) => set(unsent && ({ id, unsent } satisfies KeptNotes));
}

/** What editors hadn't sent when the program ended; told once. */
export const takeKeptNotes = () =>
  storedDrafts(SUBJECT).flatMap(({ key, value, forget }) => {
    if (own.has(key)) return [];
    own.add(key);
    return [{ ...(value as KeptNotes), forget }];
  });
