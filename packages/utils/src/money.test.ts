import { expect, test } from "vitest";
import { dollarsToCents, percentOfCents } from "./money";

test.each([
  [undefined, undefined],
  [0, 0],
  [-0, 0],
  [19.99, 1999],
  [123.456, 12346],
  // Just below the half cent as binary numbers, exactly on it as people write them.
  [1.005, 101],
  [1.255, 126],
  [0.115, 12],
  [0.005, 1],
  [-0.005, -1],
  [-19.995, -2000],
  [-0.004, 0],
  [0.1 + 0.2, 30],
  [1.5e-7, 0],
  [90071992547409.9, 9007199254740990],
])("%s dollars are %s cents", (dollars, cents) => {
  expect(dollarsToCents(dollars)).toBe(cents);
});

test.each([
  [90071992547409.92, "Monetary amount exceeds safe cents range"],
  [-1e21, "Monetary amount exceeds safe cents range"],
  [Number.NaN, "Enter a finite monetary amount"],
  [-Infinity, "Enter a finite monetary amount"],
])("refuses %s", (dollars, message) => {
  expect(() => dollarsToCents(dollars)).toThrow(message);
});

test.each([
  [52_435_00, 0.7, 1, 367_05],
  [52_435_00, 2.3, 1, 1206_01],
  [58_500_00, 0.58, 12, 28_28],
  [58_499_00, 0.58, 12, 28_27],
])("%d cents, %d %% in %d parts", (cents, percent, parts, share) => {
  expect(percentOfCents(cents, percent, parts)).toBe(share);
});
