/** Which letters a font file can draw: the code points of its character map. */
export function drawnLetters(file: ArrayBuffer): (codePoint: number) => boolean {
  // Font files are big-endian, which is how DataView reads by default.
  const font = new DataView(file);
  // Table records start after a 12-byte header and take 16 bytes each, so the third is at 12 + 32
  // = 44.
  const tables = Array.from({ length: font.getUint16(4) }, (_, index) => 12 + 16 * index);
  const tagAt = (at: number) => String.fromCharCode(...new Uint8Array(file, at, 4));
  const map = font.getUint32(tables.find((at) => tagAt(at) === "cmap")! + 8);
  // Offsets of the subtables count from the start of the map, not of the file.
  const tests = Array.from({ length: font.getUint16(map + 2) }, (_, index) => {
    const at = map + font.getUint32(map + 4 + 8 * index + 4);
    const format = font.getUint16(at);
    if (format === 4) return inSegments(font, at);
    // Subtables in other formats count as drawing nothing.
    return format === 12 ? inGroups(font, at) : () => false;
  });
  return (codePoint) => tests.some((test) => test(codePoint));
}

/** Character map format 4, for 16-bit code points. */
function inSegments(font: DataView, at: number) {
  // Twice the number of segments, which is the length in bytes of each array below.
  const size = font.getUint16(at + 6);
  return (codePoint: number): boolean => {
    for (let index = 0; index < size; index += 2) {
      // Segments are sorted by their last code point, so the first one that reaches the letter
      // decides.
      if (font.getUint16(at + 14 + index) < codePoint) continue;
      const start = font.getUint16(at + 16 + size + index);
      if (start > codePoint) return false;
      const shift = font.getUint16(at + 16 + 2 * size + index);
      const offsetAt = at + 16 + 3 * size + index;
      const offset = font.getUint16(offsetAt);
      // The shift wraps at 16 bits: 0x41 + 0xFFE3 gives glyph 0x24. Glyph 0 means the letter is
      // missing.
      if (offset === 0) return (codePoint + shift) % 0x10000 !== 0;
      // The offset counts from its own position in the file.
      return font.getUint16(offsetAt + offset + 2 * (codePoint - start)) !== 0;
    }
    return false;
  };
}

/** Character map format 12, for all code points. */
function inGroups(font: DataView, at: number) {
  const groups = Array.from({ length: font.getUint32(at + 12) }, (_, index) => at + 16 + 12 * index);
  return (codePoint: number): boolean =>
    groups.some((group) => font.getUint32(group) <= codePoint && codePoint <= font.getUint32(group + 4));
}
