import Color from "colorjs.io";

/** Lightness, chroma and hue of each named kit colour, in the order that decides ties. */
const NAMED_COLORS = {
  amber: [0.85, 0.219, 85],
  blue: [0.67, 0.192, 257],
  cyan: [0.82, 0.148, 205],
  dark: [1, 0, 0],
  "dark/neutral": [0.23, 0.02, 270],
  "dark/white": [1, 0, 0],
  emerald: [0.72, 0.13, 140],
  fuchsia: [0.76, 0.17, 317],
  green: [0.77, 0.16, 140],
  indigo: [0.63, 0.16, 272],
  lime: [0.92, 0.204, 112],
  neutral: [0.23, 0.02, 270],
  orange: [0.75, 0.213, 66],
  pink: [0.79, 0.152, 329],
  purple: [0.71, 0.158, 286],
  red: [0.76, 0.205, 29],
  rose: [0.75, 0.199, 23],
  sky: [0.83, 0.141, 210],
  teal: [0.76, 0.14, 191],
  violet: [0.69, 0.13, 295],
  white: [1, 0, 0],
  yellow: [0.98, 0.21, 99],
} satisfies Record<string, [number, number, number]>;

export type KitColor = keyof typeof NAMED_COLORS;

const REFERENCES = Object.entries(NAMED_COLORS).map(([name, coords]) => ({
  name: name as KitColor,
  color: new Color("oklch", coords),
}));

/** The named kit colour that looks most like the given one. Throws when the text is no colour. */
export function getColorFromHex(hexColor: string): KitColor {
  const wanted = new Color(hexColor);
  let nearest: KitColor = "dark/neutral";
  let least = Infinity;
  for (const { name, color } of REFERENCES) {
    const difference = wanted.deltaE(color, "76");
    if (difference < least) {
      nearest = name;
      least = difference;
    }
  }
  return nearest;
}
