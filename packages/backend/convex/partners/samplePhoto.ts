// A photo such as phones send: a letter on a table. Written as an uncompressed picture file, which needs no library.

const WIDTH = 240;
const HEIGHT = 320;
const COLORS = [
  [122, 92, 66],
  [247, 245, 240],
  [70, 72, 84],
  [198, 196, 190],
] as const;

/** The colour at a place of the picture: table, paper, ink or a shadow. */
function colorAt(x: number, y: number): number {
  const [left, top] = [x - 28 - y / 24, y - 26];
  if (left < 0 || left > 176 || top < 0 || top > 268) return (x * 3 + y) % 37 === 0 ? 3 : 0;
  const line = Math.floor((top - 24) / 16);
  const isLine = top > 24 && (top - 24) % 16 < 4 && left > 18 && left < 150 - ((line * 37) % 60) && line !== 2;
  return isLine ? 2 : 1;
}

const number = (value: number) => [24, 16, 8, 0].map((shift) => (value >>> shift) & 255);

function checksum(bytes: readonly number[]): number {
  let sum = ~0;
  for (const byte of bytes) {
    sum ^= byte;
    for (let bit = 0; bit < 8; bit += 1) sum = (sum >>> 1) ^ (sum & 1 ? 0xedb88320 : 0);
  }
  return ~sum;
}

function chunk(name: string, content: readonly number[]): number[] {
  const named = [...Array.from(name, (letter) => letter.charCodeAt(0)), ...content];
  return [...number(content.length), ...named, ...number(checksum(named))];
}

/** One block for each line keeps every block within its limit. */
function stored(lines: readonly number[][]): number[] {
  let [low, high] = [1, 0];
  const blocks = lines.flatMap((line, index) => {
    for (const byte of line) {
      low = (low + byte) % 65_521;
      high = (high + low) % 65_521;
    }
    const { length } = line;
    const [small, large] = [length & 255, length >>> 8];
    return [index === lines.length - 1 ? 1 : 0, small, large, ~small & 255, ~large & 255, ...line];
  });
  return [0x78, 1, ...blocks, ...number(high * 65_536 + low)];
}

export function samplePhoto(): Blob {
  const lines = Array.from({ length: HEIGHT }, (_, y) => [
    0,
    ...Array.from({ length: WIDTH }, (_column, x) => colorAt(x, y)),
  ]);
  const bytes = [
    ...[137, 80, 78, 71, 13, 10, 26, 10],
    ...chunk("IHDR", [...number(WIDTH), ...number(HEIGHT), 8, 3, 0, 0, 0]),
    ...chunk("PLTE", COLORS.flat()),
    ...chunk("IDAT", stored(lines)),
    ...chunk("IEND", []),
  ];
  return new Blob([new Uint8Array(bytes)], { type: "image/png" });
}
