import { expect, test } from "vitest";
import { freeSlot, placement } from "./call-placement";

test("call windows stack downwards and fill the place of a call that ended", () => {
  const area = { x: 100, y: 20, width: 1000, height: 600 };
  expect([0, 1, 4, 5].map((slot) => placement(area, slot).y)).toEqual([36, 148, 484, 92]);
  expect(placement(area, 0).x).toBe(664);
  expect(placement({ ...area, width: 300 }, 0).x).toBe(100);
  expect([[], [0, 1], [1, 2], [0, 2]].map(freeSlot)).toEqual([0, 2, 0, 1]);
});
