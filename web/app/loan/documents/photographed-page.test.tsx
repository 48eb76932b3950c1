import { PDFDocument, PDFName, PDFRawStream } from "pdf-lib";
import { expect, test } from "vitest";
import { photographedPage } from "./photographed-page";

/** As phones store a photo that was taken upright: lying, with the turn beside it. */
const UPRIGHT = [
  [0xff, 0xe1, 0x00, 0x22, 0x45, 0x78, 0x69, 0x66, 0x00, 0x00],
  [0x4d, 0x4d, 0x00, 0x2a, 0x00, 0x00, 0x00, 0x08, 0x00, 0x01],
  [0x01, 0x12, 0x00, 0x03, 0x00, 0x00, 0x00, 0x01, 0x00, 0x06, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00],
].flat();

test("a photo becomes a page that stands as it was taken, and the same photo the same file", async () => {
  const canvas = new OffscreenCanvas(200, 100);
  canvas.getContext("2d")!.fillRect(0, 0, 100, 100);
  const lying = new Uint8Array(await (await canvas.convertToBlob({ type: "image/jpeg" })).arrayBuffer());
  const bytes = new Uint8Array([...lying.slice(0, 2), ...UPRIGHT, ...lying.slice(2)]);
  const photo = new File([bytes], "W-2 front.JPG", { type: "image/jpeg" });
  const [file, again] = [await photographedPage(photo), await photographedPage(photo)];
  const pdf = await PDFDocument.load(await file.arrayBuffer());
  expect([file.name, file.type, pdf.getPages().map((page) => page.getSize())]).toEqual([
    "W-2 front.pdf",
    "application/pdf",
    [{ width: 612, height: 1224 }],
  ]);
  expect(new Uint8Array(await again.arrayBuffer())).toEqual(new Uint8Array(await file.arrayBuffer()));
});

test("a long screenshot stays as sharp as it was", async () => {
  const canvas = new OffscreenCanvas(400, 4000);
  canvas.getContext("2d")!.fillRect(0, 0, 400, 2000);
  const screenshot = new File([await canvas.convertToBlob()], "Activity.png", { type: "image/png" });
  const pdf = await PDFDocument.load(await (await photographedPage(screenshot)).arrayBuffer());
  const streams = pdf.context
    .enumerateIndirectObjects()
    .flatMap(([, each]) => (each instanceof PDFRawStream ? each : []));
  const widths = streams.flatMap(({ dict }) => dict.get(PDFName.of("Width"))?.toString() ?? []);
  expect(widths).toEqual(["400"]);
});
