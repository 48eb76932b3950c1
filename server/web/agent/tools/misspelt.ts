import { withoutAccents } from "@velto/utils/search-text";

/** How many letters have to be added, left out or changed to make one word of the other. */
function distance(one: string, other: string): number {
  let above = Array.from({ length: other.length + 1 }, (_, place) => place);
  for (const [row, letter] of one.split("").entries()) {
    const next = [row + 1];
    for (const [place, otherLetter] of other.split("").entries())
      next.push(Math.min(above[place + 1]! + 1, next[place]! + 1, above[place]! + (letter === otherLetter ? 0 : 1)));
    above = next;
  }
  return above.at(-1)!;
}

const wordsOf = (text: string): string[] =>
  withoutAccents(text)
    .toLowerCase()
    .split(/[^\p{L}']+/u)
    .filter(Boolean);

/** "Camilla" for "Camila", "Winnifred" for "Winifred": one letter in four may be wrong. */
export function isNearlyNamed(name: string, wanted: string): boolean {
  const words = wordsOf(wanted);
  const names = wordsOf(name);
  const isNear = (word: string) => names.some((each) => distance(each, word) <= Math.floor(word.length / 4));
  return words.length > 0 && words.every(isNear);
}
