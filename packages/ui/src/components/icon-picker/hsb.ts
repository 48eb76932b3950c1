/** Hue in degrees; saturation and brightness from 0 to 1. */
export type Hsb = { hue: number; saturation: number; brightness: number };

export function hexToHsb(hex: string): Hsb {
  const [r = 0, g = 0, b = 0] = [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16) / 255);
  const brightness = Math.max(r, g, b);
  const spread = brightness - Math.min(r, g, b);
  let sector = 0;
  if (spread > 0) {
    if (brightness === r) sector = (g - b) / spread;
    else if (brightness === g) sector = 2 + (b - r) / spread;
    else sector = 4 + (r - g) / spread;
  }
  return { hue: (sector * 60 + 360) % 360, saturation: brightness && spread / brightness, brightness };
}

export function hsbToHex({ hue, saturation, brightness }: Hsb): string {
  const channel = (offset: number) => {
    const sector = (offset + hue / 60) % 6;
    const value = brightness - brightness * saturation * Math.max(0, Math.min(sector, 4 - sector, 1));
    return Math.round(value * 255)
      .toString(16)
      .padStart(2, "0");
  };
  return `#${channel(5)}${channel(3)}${channel(1)}`;
}
