// Files of many megabytes pass here: plain loops take a hundredth of the time of mapping each character.

export function bytesFromBase64(text: string): Uint8Array<ArrayBuffer> {
  const binary = atob(text);
  const bytes = new Uint8Array(binary.length);
  for (let index = 0; index < binary.length; index++) bytes[index] = binary.charCodeAt(index);
  return bytes;
}

/** Letters that take some milliseconds. A multiple of four, since four letters stand for three bytes. */
const TURN = 1 << 20;

const BLANKS = [" ", "\t", "\n", "\r"].map((blank) => blank.charCodeAt(0));

/** The same for large files: other work has its turn in between. */
export async function readBase64(letters: Uint8Array): Promise<Uint8Array<ArrayBuffer>> {
  // Blanks stand for no bytes, so that a piece could end within a group of four.
  if (BLANKS.some((blank) => letters.includes(blank))) return bytesFromBase64(new TextDecoder().decode(letters));
  const bytes = new Uint8Array(Math.ceil(letters.length / 4) * 3);
  let length = 0;
  for (let start = 0; start < letters.length; start += TURN) {
    const part = bytesFromBase64(new TextDecoder().decode(letters.subarray(start, start + TURN)));
    bytes.set(part, length);
    length += part.length;
    await new Promise((done) => setTimeout(done));
  }
  return bytes.subarray(0, length);
}

/** As many arguments as every engine accepts in one call. */
const PIECE = 8192;

export function base64FromBytes(bytes: Uint8Array): string {
  let binary = "";
  for (let start = 0; start < bytes.length; start += PIECE)
    binary += String.fromCharCode(...bytes.subarray(start, start + PIECE));
  return btoa(binary);
}
