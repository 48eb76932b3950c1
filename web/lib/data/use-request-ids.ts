import { useDraft } from "./drafts";

/**
 * Ids by which the backend knows again what it was sent: the same text keeps its id until it was answered, also when its screen
 * or the program has ended since. `forget` ends that, for one text or for all.
 */
export function useRequestIds(subject: string) {
  const [ids, setIds] = useDraft<Record<string, string>>(`request:${subject}`, {});
  return {
    /** The texts that have one. */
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
