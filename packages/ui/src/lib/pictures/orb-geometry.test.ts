import { expect, it } from "vitest";
import { getOrbDots, type OrbVariant } from "./orb-geometry";

const delays = (variant: OrbVariant) =>
  getOrbDots(variant).map(({ style }) => Number.parseFloat(style.animationDelay ?? "0"));

it("lights the lattice from its centre, across, or round its edge", () => {
  expect(delays("S1").map(Math.round)).toEqual([990, 700, 990, 700, -180, 700, 990, 700, 990]);
  expect(delays("S2")).toEqual([0, 375, 750, 375, 750, 1125, 750, 1125, 1500]);
  expect(delays("S3")).toEqual([0, -1487.5, -1275, -212.5, 0, -1062.5, -425, -637.5, -850]);
  expect(getOrbDots("S5")[4]).toMatchObject({ mid: true, still: true });
});

it("starts every ring dot at its place in the cycle", () => {
  expect(getOrbDots("C4")[0]?.style).toEqual({
    "--orb-rx": "0.0000px",
    "--orb-ry": "-8.0000px",
    animationDelay: "0ms",
  });
  expect(delays("C4")).toEqual([0, -800, 0, -800, 0, -800, 0, -800]);
  expect(delays("C5")).toEqual([0, -825, -1650, -275, -1100, -1925, -550, -1375]);
});

it("projects the globe with its depth, and closes the loop of its turning rings", () => {
  const front = getOrbDots("G1")[2 * 8 + 2]?.style;
  expect(front).toMatchObject({ "--g0x": "0.00px", "--g0y": "2.06px", "--g0o": "0.955" });
  for (const variant of ["G3", "G4"] as const) {
    for (const { style } of getOrbDots(variant)) {
      expect(Object.keys(style)).toHaveLength(31 * 3);
      expect([style["--g30x"], style["--g30y"]]).toEqual([style["--g0x"], style["--g0y"]]);
    }
  }
  expect(Object.keys(getOrbDots("G5")[0]?.style ?? {})).toHaveLength(9 * 3);
});

it("walks the morph dots along their outlines", () => {
  expect(getOrbDots("M1")[1]?.style).toMatchObject({ "--m-2": "6.0px, -6.0px", "--m-3": "3.5px, -3.5px" });
  expect(getOrbDots("M5").map(({ style }) => style["--m-depth"])).toEqual([
    "0.00",
    "0.71",
    "1.00",
    "0.71",
    "0.00",
    "0.71",
    "1.00",
    "0.71",
  ]);
});
