/** What the built-in fonts of PDFs can write beside the first 256 characters. */
const PUNCTUATION = "€‚ƒ„…†‡ˆ‰Š‹ŒŽ‘’“”•–—˜™š›œžŸ";

/** Letters whose stroke is part of them, not a mark that could be taken off. */
const STROKED: Record<string, string> = { Ł: "L", ł: "l", Đ: "D", đ: "d", Ħ: "H", ħ: "h", Ŧ: "T", ŧ: "t", ı: "i" };

const isWestern = (letter: string) => /^[\n\t\u0020-\u007e\u00a0-\u00ff]$/.test(letter) || PUNCTUATION.includes(letter);

/** Each letter outside Western European as its base letter: "Łukasz Dvořák" reads "Lukasz Dvorák". Other scripts stay. */
export function toWesternLetters(text: string): string {
  return Array.from(text.normalize("NFC"), (letter) => {
    if (isWestern(letter)) return letter;
    const base = STROKED[letter] ?? letter.normalize("NFD").charAt(0);
    return isWestern(base) ? base : letter;
  }).join("");
}

/** The same for fonts that fail at anything else. */
export const onlyWesternLetters = (text: string) =>
  Array.from(toWesternLetters(text), (letter) => (isWestern(letter) ? letter : "?")).join("");
