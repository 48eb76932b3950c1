/**
 * The text of a loan file. Its first line names the encoding, but a program that saves the text again often leaves the
 * old name there: a file that can't be read as named is tried as UTF-8, and then as the Western code page, in which
 * every byte is a letter.
 */
export function decodeLoanFile(bytes: Uint8Array): string {
  const start = new TextDecoder("latin1").decode(bytes.subarray(0, 200));
  const declared = /^[^>]*\sencoding\s*=\s*["']([\w-]+)/.exec(start)?.[1] ?? "";
  const label = /^(?:ÿþ|<\0)/.test(start) ? "utf-16le" : /^(?:þÿ|\0<)/.test(start) ? "utf-16be" : declared;
  return decodeAs(label, bytes) ?? decodeAs("utf-8", bytes) ?? new TextDecoder("windows-1252").decode(bytes);
}

function decodeAs(label: string, bytes: Uint8Array): string | undefined {
  try {
    const text = new TextDecoder(label, { fatal: true }).decode(bytes);
    return text.includes("<") ? text : undefined;
  } catch {
    return undefined;
  }
}
