import { drawEmoji } from "./draw-emoji";

/** A colour for each theme, as `#rrggbb`. */
export type ThemedColor = { light: string; dark: string };

export type IconPickerColors = {
  /** Whether a glyph had to become darker or lighter than the source to stay readable. */
  adjusted: boolean;
  /** The square behind the glyph. */
  backgroundColor: ThemedColor;
  color: ThemedColor;
};

/** Stands wherever no colour is known. */
export const NEUTRAL_COLOR = "#8b8b8b";

/** Whether a text is a colour as `#rrggbb`. */
export const isHexColor = (text: string): boolean => /^#[\da-f]{6}$/i.test(text);

export const ICON_PICKER_COLORS = [
  { label: "Gray", value: NEUTRAL_COLOR },
  { label: "Red", value: "#eb5757" },
  { label: "Orange", value: "#f2994a" },
  { label: "Yellow", value: "#f2c94c" },
  { label: "Green", value: "#4cb782" },
  { label: "Blue", value: "#4ea7fc" },
  { label: "Purple", value: "#9b7bea" },
  { label: "Pink", value: "#e879ad" },
] as const;

const THEMES = {
  light: { lightness: 0.95, chroma: 0.035, surface: "#ffffff", step: -0.01 },
  dark: { lightness: 0.27, chroma: 0.045, surface: "#191919", step: 0.01 },
};

const CONTRAST = 4.5;
const MOST_STEPS = 100;

type Triple = readonly [number, number, number];
/** Lightness, and the two colour axes whose distance from the middle is the chroma. */
type Oklab = Triple;

const clamp = (value: number) => Math.min(Math.max(value, 0), 1);
const toLinear = (value: number) => (value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4);
const toEncoded = (value: number) => (value <= 0.0031308 ? value * 12.92 : 1.055 * value ** (1 / 2.4) - 0.055);

/** Red, green and blue light from 0 to 1. An alpha part is passed over. */
function readHex(color: string): Triple {
  const channel = (at: number) => toLinear(Number.parseInt(color.slice(at, at + 2), 16) / 255);
  return [channel(1), channel(3), channel(5)];
}

/** Two digits for each channel from 0 to 255. */
const writeHex = (channels: readonly number[]) =>
  `#${channels.map((value) => Math.round(value).toString(16).padStart(2, "0")).join("")}`;

function toOklab([r, g, b]: Triple): Oklab {
  const l = Math.cbrt(0.4122214694707629 * r + 0.5363325372617349 * g + 0.0514459932675022 * b);
  const m = Math.cbrt(0.2119034958178251 * r + 0.6806995506452344 * g + 0.1073969535369405 * b);
  const s = Math.cbrt(0.0883024591900564 * r + 0.2817188391361215 * g + 0.6299787016738222 * b);
  return [
    0.210454268309314 * l + 0.7936177747023054 * m - 0.0040720430116193 * s,
    1.9779985324311684 * l - 2.4285922420485799 * m + 0.450593709617411 * s,
    0.0259040424655478 * l + 0.7827717124575296 * m - 0.8086757549230774 * s,
  ];
}

function fromOklab([lightness, a, b]: Oklab): Triple {
  const l = (lightness + 0.3963377773761749 * a + 0.2158037573099136 * b) ** 3;
  const m = (lightness - 0.1055613458156586 * a - 0.0638541728258133 * b) ** 3;
  const s = (lightness - 0.0894841775298119 * a - 1.2914855480194092 * b) ** 3;
  return [
    4.0767416360759583 * l - 3.3077115392580629 * m + 0.2309699031821043 * s,
    -1.2684379732850315 * l + 2.6097573492876882 * m - 0.341319376002657 * s,
    -0.0041960761386756 * l - 0.7034186179359362 * m + 1.7076146940746117 * s,
  ];
}

const fits = (color: Triple) => color.every((channel) => channel > -1e-4 && channel < 1.0001);

/** Written as the screen can show it: lightness and hue stay, chroma gives way. */
function writeOklab([lightness, a, b]: Oklab): string {
  let color = fromOklab([lightness, a, b]);
  if (!fits(color)) {
    let [low, high] = [0, 1];
    for (let halving = 0; halving < 12; halving++) {
      const middle = (low + high) / 2;
      if (fits(fromOklab([lightness, a * middle, b * middle]))) low = middle;
      else high = middle;
    }
    color = fromOklab([lightness, a * low, b * low]);
  }
  return writeHex(color.map((channel) => toEncoded(clamp(channel)) * 255));
}

function getLuminance(color: string): number {
  const [r, g, b] = readHex(color);
  return 0.2126 * r + 0.7152 * g + 0.0722 * b;
}

function getContrast(one: string, other: string): number {
  const [a, b] = [getLuminance(one), getLuminance(other)];
  return (Math.max(a, b) + 0.05) / (Math.min(a, b) + 0.05);
}

function tint(source: Oklab, theme: (typeof THEMES)["light"]): { background: string; glyph: string; steps: number } {
  const [lightness, a, b] = source;
  const chroma = Math.hypot(a, b);
  const share = chroma > theme.chroma ? theme.chroma / chroma : 1;
  const background = writeOklab([theme.lightness, a * share, b * share]);
  for (let steps = 0; ; steps++) {
    const glyph = writeOklab([clamp(lightness + steps * theme.step), a, b]);
    const readable = [background, theme.surface].every((behind) => getContrast(glyph, behind) >= CONTRAST);
    if (readable || steps === MOST_STEPS) return { background, glyph, steps };
  }
}

/** The colours of an icon made from one `#rrggbb` colour, readable in both themes. */
export function getIconPickerColors(sourceColor: string): IconPickerColors {
  const source = toOklab(readHex(sourceColor));
  const light = tint(source, THEMES.light);
  const dark = tint(source, THEMES.dark);
  return {
    adjusted: light.steps + dark.steps > 0,
    backgroundColor: { light: light.background, dark: dark.background },
    color: { light: light.glyph, dark: dark.glyph },
  };
}

/** The colour that stands out in a picture of red, green, blue and alpha bytes; none when all of it is see-through. */
export function getDominantColor(pixels: ArrayLike<number>): string | undefined {
  const buckets = new Map<number, { weight: number; r: number; g: number; b: number }>();
  for (let at = 0; at < pixels.length; at += 4) {
    const [r = 0, g = 0, b = 0, alpha = 0] = [pixels[at], pixels[at + 1], pixels[at + 2], pixels[at + 3]];
    if (alpha < 128) continue;
    const saturation = (Math.max(r, g, b) - Math.min(r, g, b)) / 255;
    const weight = (alpha / 255) * (0.1 + saturation);
    const key = (r >> 5) * 64 + (g >> 5) * 8 + (b >> 5);
    const sum = buckets.get(key) ?? { weight: 0, r: 0, g: 0, b: 0 };
    buckets.set(key, {
      weight: sum.weight + weight,
      r: sum.r + r * weight,
      g: sum.g + g * weight,
      b: sum.b + b * weight,
    });
  }
  let dominant = { weight: 0, r: 0, g: 0, b: 0 };
  for (const bucket of buckets.values()) if (bucket.weight > dominant.weight) dominant = bucket;
  const { weight, r, g, b } = dominant;
  return weight > 0 ? writeHex([r / weight, g / weight, b / weight]) : undefined;
}

/** The main colour of an emoji as this machine draws it. */
export function getEmojiSourceColor(emoji: string): string {
  return getDominantColor(drawEmoji(emoji) ?? []) ?? NEUTRAL_COLOR;
}
