import { onlyWesternLetters } from "@velto/utils/western-letters";
import { degrees, PDFDocument, type PDFFont, rgb, StandardFonts } from "pdf-lib";
import type { ReadField, ReadPart } from "./documentReading";
import { keepReading } from "./pdfPages";

// Sheets are drawn as they are read: from the top left corner, even when a scanner stored them lying on their side.

const LETTER = { width: 612, height: 792 };
const INK = rgb(0.1, 0.1, 0.12);
const FAINT = rgb(0.42, 0.42, 0.46);
const RULE = rgb(0.8, 0.8, 0.84);

/** The space between a value and the box around it. */
const MARGIN = 2;

type Look = {
  size?: number;
  bold?: boolean;
  faint?: boolean;
  /** Ends at `x` instead of beginning there. */ end?: boolean;
};

export interface Sheet {
  width: number;
  height: number;
  text: (x: number, y: number, text: string, look?: Look) => void;
  /** Draws a value that the reader is to find, and records its place. */
  value: (x: number, y: number, field: Pick<ReadField, "key" | "value">, shown: string, look?: Look) => void;
  line: (x: number, y: number, width: number) => void;
}

export interface DrawnPapers {
  bytes: Uint8Array<ArrayBuffer>;
  parts: ReadPart[];
}

export interface Paper {
  /** Begins another document in the same file. */
  beginPart: (part: Omit<ReadPart, "pages" | "fields">) => void;
  addSheet: (options?: { width?: number; height?: number; turned?: boolean }) => Sheet;
  finish: () => Promise<DrawnPapers>;
}

export async function startPaper(title: string): Promise<Paper> {
  const pdf = await PDFDocument.create();
  pdf.setTitle(title);
  const regular = await pdf.embedFont(StandardFonts.Helvetica);
  const bold = await pdf.embedFont(StandardFonts.HelveticaBold);
  const parts: ReadPart[] = [];

  const addSheet: Paper["addSheet"] = ({ turned = false, ...size } = {}) => {
    const { width, height } = { ...LETTER, ...size };
    const page = pdf.addPage(turned ? [height, width] : [width, height]);
    if (turned) page.setRotation(degrees(90));
    const number = pdf.getPageCount();
    const part = parts.at(-1);
    part?.pages.push(number);
    /** The place in the stored file of what is read at `x`, `y`. */
    const stored = (x: number, y: number) => (turned ? { x: y, y: x } : { x, y: height - y });

    const measure = (x: number, shown: string, { size = 10, end = false, ...look }: Look) => {
      const font: PDFFont = look.bold ? bold : regular;
      const length = font.widthOfTextAtSize(shown, size);
      return { font, size, length, left: end ? x - length : x };
    };
    const text: Sheet["text"] = (x, y, raw, look = {}) => {
      const shown = onlyWesternLetters(raw);
      const { font, size, left } = measure(x, shown, look);
      const rotate = degrees(turned ? 90 : 0);
      page.drawText(shown, { ...stored(left, y), size, font, rotate, color: look.faint ? FAINT : INK });
    };
    return {
      width,
      height,
      text,
      value: (x, y, field, raw, look = {}) => {
        text(x, y, raw, look);
        const shown = onlyWesternLetters(raw);
        const { size, length, left } = measure(x, shown, look);
        const [from, to] = [left - MARGIN, left + length + MARGIN].map((edge) => edge / width) as [number, number];
        const [top, bottom] = [y - 0.78 * size - MARGIN, y + 0.24 * size + MARGIN].map((edge) => edge / height) as [
          number,
          number,
        ];
        const normalizedPolygon = [
          { x: from, y: top },
          { x: to, y: top },
          { x: to, y: bottom },
          { x: from, y: bottom },
        ];
        part?.fields.push({ ...field, citations: [{ page: number, normalizedPolygon, referenceText: shown }] });
      },
      line: (x, y, length) =>
        page.drawLine({ start: stored(x, y), end: stored(x + length, y), thickness: 0.75, color: RULE }),
    };
  };

  return {
    addSheet,
    beginPart: (part) => parts.push({ ...part, pages: [], fields: [] }),
    finish: async () => {
      keepReading(pdf, parts);
      // The library's pauses are for pages that have to stay responsive.
      return { bytes: (await pdf.save({ objectsPerTick: Infinity })) as Uint8Array<ArrayBuffer>, parts };
    },
  };
}
