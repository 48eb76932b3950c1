import type { UnsentText } from "@velto/editor/sync/unsent-text";
import { storeDraft, storedDrafts } from "@/lib/data/drafts";

const SUBJECT = "notes:";

export interface KeptNotes {
  id: string;
  unsent: UnsentText;
}

/** Storage keys of editors in this window, which still send their own text. */
const own = new Set<string>();

/** Storage on the disk for the unsent text of one editor of notes. */
export function keepNotes(id: string): (unsent: UnsentText | undefined) => void {
  const { key, set } = storeDraft(`${SUBJECT}${id}:${crypto.randomUUID()}`);
  own.add(key);
  return (unsent) => set(unsent && ({ id, unsent } satisfies KeptNotes));
}

/** Texts that editors had not sent when the program ended; returned once. */
export const takeKeptNotes = () =>
  storedDrafts(SUBJECT).flatMap(({ key, value, forget }) => {
    if (own.has(key)) return [];
    own.add(key);
    return [{ ...(value as KeptNotes), forget }];
  });
