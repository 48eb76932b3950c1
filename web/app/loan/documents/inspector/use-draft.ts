import { atom, useAtom } from "jotai";

/** What is being written, each text under what it is meant for: nothing moves to another document or gets lost. */
const drafts = atom<Readonly<Record<string, string>>>({});

export function useDraft(key: string) {
  const [texts, setTexts] = useAtom(drafts);
  const write = (text: string) => setTexts((last) => ({ ...last, [key]: text }));
  return [texts[key] ?? "", write] as const;
}
