import { expect, test } from "vitest";
import { getEdgeParams, placeLabel } from "./edge-params";

const end = { x: 600, y: 0, width: 25, height: 25 };

test.each([
  ["in the same row", { x: 75, y: -25, width: 250, height: 75 }, { tx: 600, ty: 12.5, targetSide: "left" }],
  ["far below", { x: 487.5, y: 500, width: 250, height: 75 }, { tx: 612.5, ty: 25, targetSide: "bottom" }],
  ["on the same spot", end, { tx: 612.5, ty: 12.5, targetSide: "top" }],
])("a connector from a route %s ends where the straight line meets the end's border", (_where, route, expected) => {
  expect(getEdgeParams(route, end)).toMatchObject(expected);
});

test("a connector leaves its route towards the end", () => {
  const { sx, sy, sourceSide } = getEdgeParams({ x: 0, y: 100, width: 250, height: 75 }, end);
  expect({ sx, sourceSide }).toEqual({ sx: 250, sourceSide: "right" });
  expect(sy).toBeCloseTo(137.5 - 125 * (125 / 487.5));
});

test.each([
  [
    "stays in the middle of a long connector",
    { x: 460, y: 20 },
    { x: 75, y: 0, width: 250, height: 75 },
    { x: 460, y: 20 },
  ],
  ["moves aside of a tall route", { x: 575, y: 150 }, { x: 0, y: 100, width: 550, height: 300 }, { x: 618, y: 150 }],
  ["moves above where all is narrow", { x: 575, y: 25 }, { x: 300, y: 0, width: 250, height: 75 }, { x: 575, y: -20 }],
])("a label %s", (_how, point, route, expected) => {
  expect(placeLabel(point, { width: 120, height: 24 }, route, end)).toEqual(expected);
});
