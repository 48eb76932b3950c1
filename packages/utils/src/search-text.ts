/** "Łucja Wiśnicka" as most keyboards write it. */
export function withoutAccents(text: string): string {
  return text.replaceAll("ł", "l").replaceAll("Ł", "L").normalize("NFD").replace(/\p{M}/gu, "");
}

/** Names from word processors and other programs have a curled apostrophe, which no key types. */
const plain = (text: string) => withoutAccents(text).replaceAll("’", "'").toLowerCase();

/** Whether one of the texts holds the typed words: "jose" finds "José" too, and an empty search finds everything. */
export function holdsTyped(texts: readonly (string | undefined)[], typed: string): boolean {
  const wanted = plain(typed.trim());
  return wanted === "" || texts.some((text) => text !== undefined && plain(text).includes(wanted));
}
