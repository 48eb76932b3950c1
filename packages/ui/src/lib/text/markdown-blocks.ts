import { parseMarkdownIntoBlocks } from "streamdown";

/** In letters. What is longer is rarely one thought. */
const LONG = 3000;

/** Whether words could fade in one by one: each of them is drawn anew with its passage for every word that comes. */
export const hasLongPassage = (text: string): boolean =>
  text.length > LONG && text.split("\n\n").some(({ length }) => length > LONG);

const countOf = (text: string, mark: string) => text.split(mark).length - 1;

/** No mark that opens before this place closes after it. */
const isClosed = (text: string): boolean =>
  ["**", "*", "`", "~~"].every((mark) => countOf(text, mark) % 2 === 0) && countOf(text, "[") === countOf(text, "]");

/** Places stay where they are while the text grows. */
function partsOf(block: string): string[] {
  // Lists, tables, quotes and code are one thing each.
  if (block.length <= LONG || !/^[\p{L}\p{N}"“(]/u.test(block) || /^\d+[.)] /.test(block)) return [block];
  const parts: string[] = [];
  let start = 0;
  for (const { index, 0: end } of block.matchAll(/[.!?]\s+|\n/g)) {
    const next = index + end.length;
    if (next - start < LONG || next === block.length) continue;
    const part = block.slice(start, next);
    // A mark that is never closed is none.
    if (part.length < 3 * LONG && !isClosed(part)) continue;
    parts.push(part);
    start = next;
  }
  return [...parts, block.slice(start)];
}

/** The parts of a growing text that are drawn by themselves. Only the last one changes, and is never very long. */
export const growingBlocks = (text: string): string[] => parseMarkdownIntoBlocks(text).flatMap(partsOf);
