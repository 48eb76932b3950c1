import { PDFBool, PDFDict, PDFDocument, PDFHexString, PDFName, PDFObjectCopier, PDFPage } from "pdf-lib";
import type { ReadPart } from "./documentReading";

const READING = PDFName.of("Reading");
const LAYERS = PDFName.of("OCProperties");

const infoOf = ({ context }: PDFDocument) => context.lookupMaybe(context.trailerInfo.Info, PDFDict);

/** Stores in a generated paper what stands where, for the stand-in that reads it. */
export function keepReading(pdf: PDFDocument, parts: ReadPart[]): void {
  infoOf(pdf)?.set(READING, PDFHexString.fromText(JSON.stringify(parts)));
}

const open = (bytes: ArrayBuffer | Uint8Array) =>
  PDFDocument.load(bytes, { updateMetadata: false, throwOnInvalidObject: true });

const readingOf = (pdf: PDFDocument): ReadPart[] | null => {
  const kept = infoOf(pdf)?.lookupMaybe(READING, PDFHexString);
  return kept ? (JSON.parse(kept.decodeText()) as ReadPart[]) : null;
};

/** Null for files from outside. */
export async function findReading(bytes: ArrayBuffer): Promise<ReadPart[] | null> {
  return open(bytes).then(readingOf, () => null);
}

/** The part with its pages counted from 1, as in a file of its own. */
export function renumbered({ pages, fields, ...part }: ReadPart): ReadPart {
  return {
    ...part,
    pages: pages.map((_, index) => index + 1),
    fields: fields.map((field) => ({
      ...field,
      citations: field.citations.map(({ page, ...citation }) => {
        const index = page === undefined ? -1 : pages.indexOf(page);
        return index < 0 ? citation : { ...citation, page: index + 1 };
      }),
    })),
  };
}

/**
 * Whether the file's pages only say that its papers are elsewhere in it: a portfolio of other files, or a form that
 * only its maker's program can draw. Agencies lock theirs against changes.
 */
export const isCoverSheet = (bytes: ArrayBuffer): Promise<boolean> =>
  PDFDocument.load(bytes, { updateMetadata: false, ignoreEncryption: true })
    .then(
      ({ catalog }) =>
        catalog.has(PDFName.of("Collection")) || catalog.lookup(PDFName.of("NeedsRendering")) === PDFBool.True,
    )
    .catch(() => false);

/** Copies the settings of the layers too: otherwise a layer that is switched off would show. */
function addPages(own: PDFDocument, from: PDFDocument, indexes: readonly number[]): void {
  const copier = PDFObjectCopier.for(from.context, own.context);
  for (const index of indexes) {
    const page = copier.copy(from.getPage(index).node);
    own.addPage(PDFPage.of(page, own.context.register(page), own));
  }
  const layers = from.catalog.lookupMaybe(LAYERS, PDFDict);
  if (layers) own.catalog.set(LAYERS, copier.copy(layers));
}

/**
 * A file of its own for each part that isn't the whole file. Nothing for a part that is, or when the file can't be
 * taken apart, as when its owner locked it or its pages are stored in an unusual order: then the whole file stands for
 * each of its parts.
 */
export const separateParts = (
  bytes: ArrayBuffer | Uint8Array,
  parts: ReadPart[],
): Promise<(Uint8Array | undefined)[]> => takeApart(bytes, parts).catch(() => parts.map(() => undefined));

async function takeApart(bytes: ArrayBuffer | Uint8Array, parts: ReadPart[]): Promise<(Uint8Array | undefined)[]> {
  const pdf = await open(bytes);
  const isDrawnHere = readingOf(pdf) !== null;
  return Promise.all(
    parts.map(async (part) => {
      const indexes = part.pages.map((page) => page - 1).filter((index) => index >= 0 && index < pdf.getPageCount());
      if (indexes.length === 0 || indexes.length === pdf.getPageCount()) return;
      const own = await PDFDocument.create();
      own.setTitle(part.title);
      addPages(own, pdf, indexes);
      if (isDrawnHere) keepReading(own, [renumbered(part)]);
      return own.save();
    }),
  );
}
