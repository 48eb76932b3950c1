const HEADER_BYTES = 44;

/** An uncompressed recording as telephones play it: one channel, 8,000 samples a second, 16 bits each. */
export async function isTelephoneSound(file: Blob): Promise<boolean> {
  if (file.size <= HEADER_BYTES) return false;
  const header = new DataView(await file.slice(0, HEADER_BYTES).arrayBuffer());
  const word = (at: number) =>
    String.fromCharCode(...Array.from({ length: 4 }, (_, index) => header.getUint8(at + index)));
  return (
    [word(0), word(8), word(12)].join("|") === "RIFF|WAVE|fmt " &&
    header.getUint16(20, true) === 1 &&
    header.getUint16(22, true) === 1 &&
    header.getUint32(24, true) === 8000 &&
    header.getUint16(34, true) === 16
  );
}
