import { useDraft } from "./drafts";

/**
 * Ids by which the backend recognises a text that is sent again: a text keeps its id until it was answered, even when
 * its screen or the program has ended since. `forget` removes the id of one text, or all of them.
 */
export function useRequestIds(subject: string) {
  const [ids, setIds] = useDraft<Record<string, string>>(`request:${subject}`, {});
  return {
    /** The texts that have an id. */
    unanswered: Object.keys(ids),
    idOf: (text: string): string => {
      const id = ids[text] ?? crypto.randomUUID();
      setIds((current) => ({ ...current, [text]: id }));
      return id;
    },
    forget: (text?: string): void =>
      setIds((current) =>
        text === undefined ? {} : Object.fromEntries(Object.entries(current).filter(([other]) => other !== text)),
      ),
  };
}
