import { EmbedPDF } from "@embedpdf/core/react";
import { loadSharedPdfEngine } from "@velto/ui/lib/pdf/engine";
import { type PDFContext, PDFArray, PDFDict, PDFDocument, PDFName, type PDFPage, PDFString } from "pdf-lib";
import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { DocumentViewerContent } from "./document-viewer-content";
import { createViewerPlugins } from "./plugins";

const NO_REVIEW = {
  activeCitations: [],
  commentPins: [],
  commentMode: false,
  onCommentLocationSelect: () => undefined,
  onCommentPinSelect: () => undefined,
};

async function open(name: string, bytes: Uint8Array) {
  const url = URL.createObjectURL(new Blob([bytes as Uint8Array<ArrayBuffer>], { type: "application/pdf" }));
  const documents = [{ id: name, url, name, loading: false }];
  const engine = await loadSharedPdfEngine();
  return render(
    <div style={{ width: 900, height: 700 }}>
      <EmbedPDF engine={engine} plugins={createViewerPlugins("Nora Castellan")}>
        <DocumentViewerContent documents={documents} activeDocumentId={name} {...NO_REVIEW} />
      </EmbedPDF>
    </div>,
  );
}

const SIZE = { width: 400, height: 300 };

async function sheet(draw: (page: PDFPage, context: PDFContext) => void) {
  const pdf = await PDFDocument.create();
  draw(pdf.addPage([SIZE.width, SIZE.height]), pdf.context);
  return pdf;
}

type Value = string | number | PDFString | Value[] | { [name: string]: Value };
const mark = (page: PDFPage, context: PDFContext, entries: Record<string, Value>) =>
  page.node.addAnnot(context.register(context.obj({ Type: "Annot", F: 4, ...entries })));

/** Marked by a program that leaves it to others how a mark looks, and names the corners of its places in reverse. */
const marked = () =>
  sheet((page, context) => {
    const line = [40, 258, 220, 258, 40, 236, 220, 236];
    mark(page, context, { Subtype: "Highlight", Rect: [220, 258, 40, 236], QuadPoints: line, C: [1, 1, 0] });
    const stroke = { InkList: [[100, 70, 200, 70]], BS: { W: 20 } };
    mark(page, context, { Subtype: "Ink", Rect: [200, 80, 100, 60], C: [1, 0, 0], ...stroke });
    const note = { Contents: PDFString.of("Call the World\\nBank"), DA: PDFString.of("/Helv 12 Tf 0 g") };
    mark(page, context, { Subtype: "FreeText", Rect: [380, 200, 250, 150], C: [0, 1, 0], ...note });
  });

/** The colour that a place of the page has on screen. */
function colorAt(x: number, y: number): string | undefined {
  const shown = document.querySelector<HTMLCanvasElement>("[data-document-page] canvas");
  if (!shown?.width) return;
  const copy = new OffscreenCanvas(SIZE.width, SIZE.height).getContext("2d")!;
  copy.drawImage(shown, 0, 0, SIZE.width, SIZE.height);
  return copy
    .getImageData(x, SIZE.height - y, 1, 1)
    .data.slice(0, 3)
    .join();
}

async function download(): Promise<Uint8Array> {
  const saved = vi.spyOn(URL, "createObjectURL");
  await page.getByRole("button", { name: "Download document" }).click();
  await expect.poll(() => saved.mock.lastCall).toBeDefined();
  const [file] = saved.mock.lastCall!;
  saved.mockRestore();
  return new Uint8Array(await (file as Blob).arrayBuffer());
}

async function marksIn(bytes: Uint8Array): Promise<string[]> {
  const marks = (await PDFDocument.load(bytes)).getPage(0).node.Annots()!;
  return Array.from({ length: marks.size() }, (_, index) => {
    const entries = marks.lookup(index, PDFDict);
    const look = entries.has(PDFName.of("AP")) ? " with its look" : "";
    return `${String(entries.get(PDFName.of("Subtype")))} ${String(entries.lookup(PDFName.of("Rect"), PDFArray))}${look}`;
  });
}

test("marks that came with a paper look as sent, and leave as they came", async () => {
  const bytes = await (await marked()).save();
  await open("marked", bytes);
  await expect.poll(() => colorAt(210, 247)).toBe("255,255,0");
  expect([colorAt(150, 70), colorAt(350, 160), colorAt(150, 150)]).toEqual(["255,0,0", "0,255,0", "255,255,255"]);
  expect(await download()).toEqual(bytes);

  // With a frame of one's own.
  await page.getByRole("button", { name: "Draw rectangle" }).click();
  await page.getByRole("region", { name: "Pages" }).click({ position: { x: 450, y: 200 } });
  await expect.element(page.getByRole("button", { name: "Undo" })).toBeEnabled();
  const [first, second, third, own, ...others] = await marksIn(await download());
  expect([first, second, third]).toEqual(await marksIn(bytes));
  expect(own).toMatch(/^\/Square .* with its look$/);
  expect(others).toEqual([]);
  await page.getByRole("button", { name: "Undo" }).click();
  expect(await download()).toEqual(bytes);

  // On a slow line a second press would save it twice.
  const asked = vi.spyOn(window, "fetch").mockReturnValue(new Promise(() => {}));
  await page.getByRole("button", { name: "Download document" }).click();
  await expect.element(page.getByRole("button", { name: "Download document" })).toBeDisabled();
  asked.mockRestore();
});

test("what was filled in and noted on a paper is found", async () => {
  const pdf = await marked();
  const field = pdf.getForm().createTextField("employer");
  field.setText("Thornquist Millworks");
  field.addToPage(pdf.getPage(0), { x: 40, y: 180, width: 150, height: 20 });
  await open("filled in", await pdf.save());
  await page.getByRole("button", { name: "Search document text" }).click();
  const search = page.getByRole("searchbox", { name: "Search document text" });
  for (const [wanted, result] of [
    ["millworks", "1 of 1"],
    ["world bank", "1 of 1"],
    ["nobody", "No results"],
  ] as const) {
    await search.fill(wanted);
    await page.getByRole("button", { name: "Find" }).click();
    await expect.element(page.getByText(result)).toBeVisible();
  }
});

test("a page with very many links draws the first of them", async () => {
  const links = await sheet((page, context) => {
    const link = { Type: "Annot", Subtype: "Link", A: { S: "URI", URI: PDFString.of("https://example.com/") } };
    const each = (index: number) => ({ ...link, Rect: [index % 400, 10, (index % 400) + 1, 20] });
    const all = Array.from({ length: 2000 }, (_, index) => context.register(context.obj(each(index))));
    page.node.set(PDFName.of("Annots"), context.obj(all));
  });
  await open("links", await links.save());
  const drawn = () => document.querySelectorAll("[data-document-page] [data-no-interaction]").length;
  await expect.poll(drawn).toBe(500);
});

test("of a page that is nine feet high only what is in view is drawn", async () => {
  const pdf = await PDFDocument.create();
  pdf.addPage([6048, 8064]);
  await open("photo", await pdf.save());
  await page.getByRole("combobox", { name: "Change zoom level" }).click();
  await page.getByRole("option", { name: "100%", exact: true }).click();
  const drawn = () => [...document.querySelectorAll<HTMLCanvasElement>("[data-document-page] canvas")];
  await expect.poll(() => drawn().length > 1 && drawn().every(({ height }) => height > 0)).toBe(true);
  expect(Math.max(...drawn().map(({ height }) => height / window.devicePixelRatio))).toBeLessThan(1100);
});

test("a paper without readable pages says so", async () => {
  const pdf = await sheet(() => {});
  const pages = pdf.catalog.lookup(PDFName.of("Pages"), PDFDict);
  pages.set(PDFName.of("Kids"), pdf.context.obj([]));
  pages.set(PDFName.of("Count"), pdf.context.obj(0));
  await open("none", await pdf.save({ addDefaultPage: false }));
  await expect.element(page.getByText("Document Unavailable")).toBeVisible();
});
