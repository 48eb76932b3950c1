import { PDFDocument } from "pdf-lib";

/** A letter's width in points. */
const PAGE_WIDTH = 612;
/** A letter's width at 300 dots an inch: more pixels make no word easier to read. A screenshot may be many pages high. */
const MOST_PIXELS = 2550;

/** Papers are read and marked as PDFs, and borrowers photograph them: the photo, turned as it was taken, is a page. */
export async function photographedPage(photo: File): Promise<File> {
  const picture = await createImageBitmap(photo);
  const scale = Math.min(1, MOST_PIXELS / Math.min(picture.width, picture.height));
  const canvas = new OffscreenCanvas(Math.round(picture.width * scale), Math.round(picture.height * scale));
  const context = canvas.getContext("2d")!;
  context.fillStyle = "white";
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.drawImage(picture, 0, 0, canvas.width, canvas.height);
  picture.close();
  const jpeg = await canvas.convertToBlob({ type: "image/jpeg", quality: 0.9 });
  // Without the present time in it, the same photo makes the same file and isn't added twice.
  const pdf = await PDFDocument.create({ updateMetadata: false });
  const image = await pdf.embedJpg(await jpeg.arrayBuffer());
  const size = { width: PAGE_WIDTH, height: (PAGE_WIDTH * canvas.height) / canvas.width };
  pdf.addPage([size.width, size.height]).drawImage(image, { x: 0, y: 0, ...size });
  const bytes = (await pdf.save()) as Uint8Array<ArrayBuffer>;
  return new File([bytes], `${photo.name.replace(/\.\w+$/, "")}.pdf`, { type: "application/pdf" });
}
