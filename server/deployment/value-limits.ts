// What a hosted deployment takes in a row, and in a result.
const MOST_ENTRIES = 8192;
const MOST_FIELDS = 1024;
export const ROW_LEVELS = 16;
export const RESULT_LEVELS = 64;

const [QUOTE, COMMA, OPEN_LIST, OPEN_OBJECT, CLOSE_LIST, CLOSE_OBJECT] = Array.from('",[{]}', (sign) =>
  sign.charCodeAt(0),
);

/** Why a value is refused though it isn't too long. Its text is gone through, since that is much quicker than to read it. */
export function faultOf(text: string, mostLevels: number): string | undefined {
  /** How many entries each open list or object may still have. */
  const left: number[] = [];
  for (let at = 0; at < text.length; at++) {
    const sign = text.charCodeAt(at);
    if (sign === QUOTE) at = endOfText(text, at);
    else if (sign === COMMA) {
      if (--left[left.length - 1]! === 0)
        return `has a list of more than ${MOST_ENTRIES} entries, or ${MOST_FIELDS} fields`;
    } else if (sign === OPEN_LIST || sign === OPEN_OBJECT) {
      if (left.push(sign === OPEN_LIST ? MOST_ENTRIES : MOST_FIELDS) > mostLevels)
        return `has more than ${mostLevels} levels`;
    } else if (sign === CLOSE_LIST || sign === CLOSE_OBJECT) left.pop();
  }
  return undefined;
}

/** Where the closing quote is: an escaped one has an odd number of backslashes before it. */
function endOfText(text: string, start: number): number {
  for (let end = text.indexOf('"', start + 1); ; end = text.indexOf('"', end + 1)) {
    let escapes = end;
    while (text[escapes - 1] === "\\") escapes--;
    if ((end - escapes) % 2 === 0) return end;
  }
}
