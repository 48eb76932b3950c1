export interface LogoImage {
  /** A PNG. */
  src: string;
  /** In pixels of the sheet. */
  width: number;
  height: number;
}

/** Rendered at a higher resolution than shown, so that it is sharp in print. */
const DETAIL = 3;

async function decode(url: string): Promise<HTMLImageElement> {
  const image = new Image();
  image.src = url;
  await image.decode();
  return image;
}

/** Converts a logo for the PDF. It is never enlarged, and never larger than allowed. */
export async function loadLogo(url: string, maxWidth: number, maxHeight: number): Promise<LogoImage> {
  const response = await fetch(url, { cache: "no-store" });
  if (!response.ok) throw new Error("A company logo could not be loaded. Check its image URL and try again.");
  const objectUrl = URL.createObjectURL(await response.blob());
  try {
    const image = await decode(objectUrl);
    const scale = Math.min(1, maxWidth / image.naturalWidth, maxHeight / image.naturalHeight);
    const width = image.naturalWidth * scale;
    const height = image.naturalHeight * scale;
    const canvas = document.createElement("canvas");
    canvas.width = Math.max(1, Math.ceil(width * DETAIL));
    canvas.height = Math.max(1, Math.ceil(height * DETAIL));
    const context = canvas.getContext("2d");
    if (!context) throw new Error("Your browser could not prepare the company logo.");
    context.drawImage(image, 0, 0, canvas.width, canvas.height);
    return { height, src: canvas.toDataURL("image/png"), width };
  } finally {
    URL.revokeObjectURL(objectUrl);
  }
}
