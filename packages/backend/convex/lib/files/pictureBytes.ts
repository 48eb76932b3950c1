// Browsers name a file's type after its ending. A letter's printer takes it at its word.

const MARKS: Record<string, (start: Uint8Array, text: string) => boolean> = {
  "image/png": (_, text) => text.startsWith("\u0089PNG\r\n"),
  "image/jpeg": ([first, second, third]) => first === 0xff && second === 0xd8 && third === 0xff,
  "image/webp": (_, text) => text.startsWith("RIFF") && text.slice(8, 12) === "WEBP",
  "image/gif": (_, text) => text.startsWith("GIF8"),
  "image/svg+xml": (_, text) => /<svg[\s>]/i.test(text),
  // Some programs write a line of their own before it.
  "application/pdf": (_, text) => text.includes("%PDF-"),
};

/** A drawing may begin with a long comment of the program that made it. */
const START = 4096;

/** Whether a picture or paper is of the type that it claims. Files of other types pass. */
export function isWhatItClaims(contentType: string, start: Uint8Array): boolean {
  const known = MARKS[contentType];
  const bytes = start.subarray(0, START);
  return !known || known(bytes, Array.from(bytes, (byte) => String.fromCharCode(byte)).join(""));
}
