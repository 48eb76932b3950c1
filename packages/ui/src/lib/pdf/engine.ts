import { FontCharset, type PdfAnnotationObject, type PdfEngine } from "@embedpdf/models";
import wasm from "@embedpdf/pdfium/pdfium.wasm?url";
import { arabic, hebrew, japanese, korean, latin, simplifiedChinese, traditionalChinese } from "./fonts";
import { respectMarks } from "./marks";

/** The engine's worker is made from a blob, where a relative address leads nowhere. */
const absolute = (address: string) => new URL(address, window.location.href).href;

export const PDFIUM_WASM_URL = absolute(wasm);

/**
 * Drawn where a file names a font without bringing it along, each read when a document needs it. Left out, the engine
 * asks a public address. There is no default font: it would stand in for Helvetica everywhere.
 */
const FALLBACK_FONTS = {
  [FontCharset.SHIFTJIS]: japanese,
  [FontCharset.HANGEUL]: korean,
  [FontCharset.GB2312]: simplifiedChinese,
  [FontCharset.CHINESEBIG5]: traditionalChinese,
  [FontCharset.GREEK]: latin,
  [FontCharset.VIETNAMESE]: latin,
  [FontCharset.CYRILLIC]: latin,
  [FontCharset.HEBREW]: hebrew,
  [FontCharset.ARABIC]: arabic,
};

/**
 * Starts an engine in a worker of its own; the caller ends it with `destroy`. `drawnOn` gives what was drawn on a
 * document here.
 */
export async function startPdfEngine(
  drawnOn: (documentId: string) => PdfAnnotationObject[] = () => [],
): Promise<PdfEngine> {
  const { createPdfiumEngine } = await import("@embedpdf/engines/pdfium-worker-engine");
  const fonts = Object.fromEntries(Object.entries(FALLBACK_FONTS).map(([charset, font]) => [charset, absolute(font)]));
  return respectMarks(createPdfiumEngine(PDFIUM_WASM_URL, { fontFallback: { fonts } }), drawnOn);
}

let sharedEnginePromise: Promise<PdfEngine> | undefined;

/** One engine for every general viewer of the page. It is never asked for again after a failure. */
export function loadSharedPdfEngine(): Promise<PdfEngine> {
  return (sharedEnginePromise ??= startPdfEngine());
}
