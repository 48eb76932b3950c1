/*
 * Checks the icon table's size and its exact look-up by name.
 */
import { expect, test } from "vitest";
import { SMALL_ICONS } from "./small-icons";

test("finds glyphs by their stored names only", () => {
  // The Set counts different icons, so two names sharing one would lower the number.
  expect(new Set(Object.values(SMALL_ICONS)).size).toBe(177);
  expect(SMALL_ICONS.ARROW_DOWN?.displayName).toBe("ArrowDown16");
  const unknown = ["", "arrow_down", "STAR", "constructor", "__proto__", "toString"];
  expect(unknown.filter((name) => SMALL_ICONS[name] !== undefined)).toEqual([]);
});
