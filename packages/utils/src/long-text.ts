const QUOTE = 34;
const BACKSLASH = 92;

const LONG = 100_000;

/**
 * The JSON with "" in place of its first very long text, such as a file of many megabytes in a report: all other
 * requests would wait while it is parsed.
 */
export function withoutLongText(body: Uint8Array): { json: string; text?: Uint8Array } {
  const decode = (from: number, to?: number) => new TextDecoder().decode(body.subarray(from, to));
  for (let start = body.indexOf(QUOTE) + 1; start > 0;) {
    const end = endOfText(body, start);
    if (end < 0) break;
    const text = body.subarray(start, end);
    // A text with escapes has to be parsed.
    if (text.length > LONG && !text.includes(BACKSLASH)) return { json: decode(0, start) + decode(end), text };
    start = body.indexOf(QUOTE, end + 1) + 1;
  }
  return { json: decode(0) };
}

/** The position of the quotation mark that closes a text. */
function endOfText(body: Uint8Array, start: number): number {
  let end = body.indexOf(QUOTE, start);
  while (end >= 0) {
    let escapes = 0;
    while (body[end - 1 - escapes] === BACKSLASH) escapes++;
    if (escapes % 2 === 0) return end;
    end = body.indexOf(QUOTE, end + 1);
  }
  return end;
}
