import { PORTRAIT } from "@velto/definitions/limits";

const QUALITIES = [0.9, 0.8, 0.65, 0.5, 0.35, 0.2, 0.05];

/** The centre of a picture as a small square. Throws if the file is no picture. */
export async function drawPortrait(file: Blob): Promise<string> {
  const address = URL.createObjectURL(file);
  try {
    const picture = new Image();
    picture.src = address;
    await picture.decode();
    const size = PORTRAIT.pixels;
    const canvas = document.createElement("canvas");
    canvas.width = canvas.height = size;
    const context = canvas.getContext("2d")!;
    // Transparent parts would turn black in a JPEG.
    context.fillStyle = "white";
    context.fillRect(0, 0, size, size);
    context.imageSmoothingQuality = "high";
    // An SVG file may state no size.
    const [width, height] = [picture.naturalWidth || size, picture.naturalHeight || size];
    const part = Math.min(width, height);
    context.drawImage(picture, (width - part) / 2, (height - part) / 2, part, part, 0, 0, size, size);
    const drawn = QUALITIES.map((quality) => canvas.toDataURL("image/webp", quality));
    return drawn.find(({ length }) => length <= PORTRAIT.characters) ?? drawn.at(-1)!;
  } finally {
    URL.revokeObjectURL(address);
  }
}
