/*
 * Checks which named colour lies nearest to a hex text, and that a malformed text throws.
 */
import { expect, it } from "vitest";
import { getColorFromHex } from "./get-color-from-hex";

// White matches three names with equal coordinates; the first listed, dark, wins.
it.each([
  ["#000000", "dark/neutral"],
  ["#fff", "dark"],
  ["#ffffff", "dark"],
  ["#018dff", "blue"],
  ["#ff2236", "red"],
  ["#34c759", "green"],
  ["#f966ac", "pink"],
  ["#8e51ff", "purple"],
])("%s is nearest to %s", (hex, name) => {
  expect(getColorFromHex(hex)).toBe(name);
});

it("throws for a text that is no colour", () => {
  expect(() => getColorFromHex("#12345")).toThrow("#12345");
});
