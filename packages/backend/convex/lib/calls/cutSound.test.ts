import { expect, test } from "vitest";
import { cutSound } from "./cutSound";

/** A frame as the telephone company sends them: 26.1 ms, some of them a byte longer. All its bytes have its number. */
const frame = (number: number): number[] => {
  const isLonger = number % 2;
  return [0xff, 0xf3, 0x40 + 2 * isLonger, 0xc4, ...Array.from({ length: 100 + isLonger }, () => number)];
};

test.each([
  ["from the beginning", { from: 0, to: 100 }, [0, 1, 2, 3]],
  ["in the middle, without what was said before", { from: 1000, to: 1100 }, [39, 40, 41, 42]],
  ["beyond its end", { from: 2600, to: 9000 }, []],
])("a piece %s", (_, times, numbers) => {
  const tag = [...new TextEncoder().encode("ID3 a title")];
  const sound = new Uint8Array([...tag, ...Array.from({ length: 99 }, (_each, number) => frame(number)).flat()]);
  expect([...cutSound(sound, true, times)]).toEqual(numbers.flatMap(frame));
});
