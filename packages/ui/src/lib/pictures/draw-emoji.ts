const SIZE = 32;
const FONT = '26px "Emoji", sans-serif';

/** A canvas draws with fonts that are there, and fetches none. */
export const loadEmojiFont = (): Promise<unknown> => document.fonts.load(FONT, "😀");

/** Whether an emoji is one picture. Fonts that don't know a joined one draw its pieces side by side. */
export function isOnePicture(): (emoji: string) => boolean {
  const context = document.createElement("canvas").getContext("2d");
  if (!context) return () => true;
  context.font = FONT;
  const width = 1.3 * context.measureText("😀").width;
  return (emoji) => context.measureText(emoji).width < width;
}

/** Red, green, blue and alpha of an emoji on a square of 32 pixels; nothing where the page can't draw or read back. */
export function drawEmoji(emoji: string, color = "#000"): Uint8ClampedArray | undefined {
  const canvas = document.createElement("canvas");
  canvas.width = SIZE;
  canvas.height = SIZE;
  const context = canvas.getContext("2d", { willReadFrequently: true });
  if (!context) return;
  context.font = FONT;
  context.textAlign = "center";
  context.textBaseline = "middle";
  context.fillStyle = color;
  context.fillText(emoji, SIZE / 2, SIZE / 2 + 1);
  try {
    return context.getImageData(0, 0, SIZE, SIZE).data;
  } catch {
    return;
  }
}
