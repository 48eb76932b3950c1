/*
 * Derives icon colours from palette entries and extreme sources, then measures them with a
 * separate colour library instead of the module's own conversions. Each source is checked per
 * theme for contrast and tint, then for whether it was kept unchanged. A second table feeds raw
 * RGBA bytes to the dominant colour search.
 */
import Color from "colorjs.io";
import { describe, expect, it } from "vitest";
import { getDominantColor, getIconPickerColors, ICON_PICKER_COLORS } from "./icon-picker-colors";

const SURFACE = { light: "#ffffff", dark: "#191919" };
const CAP = { light: 0.035, dark: 0.045 };
const LIGHTNESS = { light: 0.95, dark: 0.27 };

const oklch = (color: string) => new Color(color).to("oklch").coords;
const contrast = (one: string, other: string) => new Color(one).contrast(other, "WCAG21");

describe.each([...ICON_PICKER_COLORS.map(({ value }) => value), "#ffffff", "#000000", "#0000ff", "#00ff00", "#f5f0f0"])(
  "an icon of %s",
  (source) => {
    const { color, backgroundColor, adjusted } = getIconPickerColors(source);
    it.each(["light", "dark"] as const)("is readable on the %s theme, on a soft tint of its own hue", (theme) => {
      expect(contrast(color[theme], backgroundColor[theme])).toBeGreaterThanOrEqual(4.5);
      expect(contrast(color[theme], SURFACE[theme])).toBeGreaterThanOrEqual(4.5);
      const [, chroma, hue] = oklch(source) as [number, number, number];
      const [lightness, tint, tintHue] = oklch(backgroundColor[theme]) as [number, number, number];
      expect(lightness).toBeCloseTo(LIGHTNESS[theme], 2);
      // The slack absorbs the rounding of channels to whole bytes.
      expect(tint).toBeLessThan(Math.min(chroma, CAP[theme]) + 0.003);
      // Near grey, hue is mostly rounding noise, so it is compared only above this chroma.
      const turned = chroma > 0.05 ? Math.abs(tintHue - hue) : 0;
      expect(turned).toBeLessThan(5);
    });
    it("keeps the chosen colour where it is readable, which is never so on both themes", () => {
      // A contrast of 4.5 needs a luminance of at most 0.183 on white but at least about 0.219 on
      // #191919, so no source passes both.
      expect(adjusted).toBe(true);
      for (const theme of ["light", "dark"] as const) {
        const fine = [backgroundColor[theme], SURFACE[theme]].every((behind) => contrast(source, behind) >= 4.5);
        expect(color[theme] === source).toBe(fine);
      }
    });
  },
);

it.each([
  ["the heavier colour", [255, 0, 0, 255, 255, 0, 0, 255, 0, 0, 255, 255], "#ff0000"],
  ["a vivid spot over more grey", [200, 40, 40, 255, 90, 90, 90, 255, 90, 90, 90, 255], "#c82828"],
  ["the first of two equals", [0, 0, 255, 255, 255, 0, 0, 255], "#0000ff"],
  ["the heaviest grey", [90, 90, 90, 255, 91, 91, 91, 255, 10, 10, 10, 255], "#5b5b5b"],
  ["nothing when see-through", [255, 0, 0, 127], undefined],
])("takes %s from a picture", (_, pixels, color) => {
  expect(getDominantColor(pixels)).toBe(color);
});
