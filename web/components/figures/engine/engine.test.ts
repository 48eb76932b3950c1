/*
 * Checks the geometry and the motion that the figures are built on, with numbers that can be
 * worked out by hand. Times are passed in as plain values, so no test waits for a clock.
 */
import { afterEach, expect, test } from "vitest";
import { circ, clamp, facing, Cam, hull, open, poly, rad, rrect, run } from "./iso";
import { bezier, setReducedMotion, spring, stepS, tdone, tset, tval, tween } from "./motion";

// The setting is shared by the whole module and would carry over into the next test.
afterEach(() => setReducedMotion(false));

test("outlines, hulls and path text", () => {
  const page = rrect(-56, 0, 56, 90, 4, 8);
  // Four corners of eight segments have nine samples each. The first one looks along u from the
  // corner centre at (52, 86).
  expect([page.length, page[0]]).toEqual([36, { u: 56, v: 86, nu: 1, nv: 0 }]);
  // The radius of 9 is cut to 2, half the height, so the corner centres lie at u = 8 and u = 2.
  const widest = rrect(0, 0, 10, 4, 9).map(({ u }) => clamp(u, 2, 8));
  expect(new Set(widest.map((u) => Math.round(u)))).toEqual(new Set([8, 2]));

  const ring = circ(1, 8);
  const front = run(ring, facing(Cam(0, 0.5, 1)));
  expect(front.map(({ v }) => v >= -1e-9)).toEqual([true, true, true, true, true]);
  expect([run(ring, () => false), run(ring, () => true)]).toEqual([[], ring]);
  // The stretch crosses the start of the ring and must still come out in one piece.
  expect(run(ring, ({ nu }) => nu > 0.5).map((sample) => ring.indexOf(sample))).toEqual([7, 0, 1]);

  const corners = [
    [0, 0],
    [4, 0],
    [4, 4],
    [0, 4],
  ] as const;
  expect(hull([...corners, [2, 2], [2, 0], [4, 4]])).toEqual(corners);
  expect([
    hull([[1, 1]]),
    hull([
      [3, 1],
      [1, 1],
    ]),
  ]).toEqual([
    [],
    [
      [1, 1],
      [3, 1],
    ],
  ]);
  expect(open([[1, 1]])).toBe("");
  expect(
    poly([
      [0, 0],
      [10.126, 2],
      [3, -0.004],
    ]),
  ).toBe("M0 0L10.13 2L3 0Z");
});

function framesToSettle(from: number, to: number): number {
  const s = spring(rad(from));
  s.t = rad(to);
  let frames = 1;
  while (stepS(s, 1 / 60)) frames++;
  // Exact equality holds because a settling spring is set onto its target.
  expect([s.x, s.v]).toEqual([rad(to), 0]);
  return frames;
}

test("springs settle, and jump when less motion is wanted", () => {
  expect([framesToSettle(24, 54), framesToSettle(24, 68)]).toEqual([31, 33]);
  setReducedMotion(true);
  expect(framesToSettle(24, 54)).toBe(1);
});

test("tweens wait, run on undisturbed and start from where they are", () => {
  const ease = bezier(0.32, 0.72, 0, 1);
  expect([ease(-1), ease(2), Number(ease(0.5).toFixed(4))]).toEqual([0, 1, 0.9548]);

  const press = tween(0);
  tset(press, 10, 1000, 45);
  // With the delay the tween starts at 1045, so 1395 is half of its 700 ms.
  expect([tval(press, 1044), tval(press, 1395)]).toEqual([0, 10 * ease(0.5)]);
  // The same target again changes nothing: the end stays at 1745 and isn't moved to 2095.
  tset(press, 10, 1395);
  expect([tval(press, 1395), tdone(press, 1744), tdone(press, 1745)]).toEqual([10 * ease(0.5), false, true]);
  tset(press, 0, 1395);
  expect([tval(press, 1395), tval(press, 2095)]).toEqual([10 * ease(0.5), 0]);
  tset(press, 5, 3000);
  setReducedMotion(true);
  expect([tval(press, 3000), tdone(press, 3000)]).toEqual([5, true]);
});
