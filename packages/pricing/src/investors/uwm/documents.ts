/** A guideline document as received from the investor; the rules read `id`, `fileName` and `sheets`. */
interface UwmGuidelineDocument {
  readonly id: string;
  readonly fileName: string;
  readonly sha256: string;
  /** Of a workbook. */
  readonly sheets?: readonly string[];
  /** Of a PDF. */
  readonly pages?: number;
  /** Month, day and year as printed: "09.10.2025". */
  readonly printedRevision?: string;
  readonly usage: "reference" | "partial-executable-matrix" | "historical-reference" | "draft-reference";
}

/** The matrices from which the rules are drawn. */
const MATRICES: Readonly<Record<number, { fileName: string; printedRevision: string }>> = {
  8: {
    fileName: "Conventional ARM Matrix 09_10_2025_xlsx_Conventional ARM Matrix 09.10.2025.xlsx",
    printedRevision: "09.10.2025",
  },
  11: {
    fileName: "Conventional Elite Fixed Matrix_pdf_Conventional Elite Fixed Matrix.pdf",
    printedRevision: "12.11.2024",
  },
  12: { fileName: "Conventional Fixed Matrix_pdf_Conventional Fixed Matrix.pdf", printedRevision: "11.05.2025" },
  22: { fileName: "FHA ARM Matrix 05_28_2025_pdf_FHA ARM Matrix 05.28.2025.pdf", printedRevision: "05.28.2025" },
  24: {
    fileName: "FHA Elite ARM Matrix 05_28_2025_pdf_FHA Elite ARM Matrix 05.28.2025.pdf",
    printedRevision: "05.28.2025",
  },
  27: {
    fileName: "FHA Elite Fixed Matrix 08_30_2023_xlsx_FHA Elite Fixed Matrix 08.30.2023.xlsx",
    printedRevision: "08.30.2023",
  },
  28: { fileName: "FHA Fixed Matrix 08_30_2023_xlsx_FHA Fixed Matrix 08.30.2023.xlsx", printedRevision: "08.30.2023" },
  89: { fileName: "USDA Elite Matrix 042821_pdf_Elite USDA Matrix.pdf", printedRevision: "04.28.2021" },
  90: { fileName: "USDA Matrix 042821_pdf_USDA Matrix.pdf", printedRevision: "04.28.2021" },
  93: { fileName: "VA ARM Matrix 05_28_2025_pdf_VA ARM Matrix 05.28.2025.pdf", printedRevision: "05.28.2025" },
  95: {
    fileName: "VA Elite ARM Matrix 05_28_2025_pdf_VA Elite ARM Matrix 05.28.2025.pdf",
    printedRevision: "05.28.2025",
  },
  97: {
    fileName: "VA Elite Fixed Matrix 09_07_2023_xlsx_VA Elite Fixed Matrix 09.07.2023.xlsx",
    printedRevision: "09.07.2023",
  },
  98: { fileName: "VA Fixed Matrix 09_07_2023_xlsx_VA Fixed Matrix 09.07.2023.xlsx", printedRevision: "09.07.2023" },
};

const HISTORICAL: ReadonlySet<number> = new Set([9, 20, 21, 23, 25, 26, 35, 36, 37, 94, 96]);
const DRAFTS: ReadonlySet<number> = new Set([84, 85, 86]);
const PAGES: Readonly<Record<number, number>> = { 43: 2, 55: 36 };

/**
 * Stand-ins until the received files are read in again: every digest, and on documents without a matrix the file name,
 * the all-zero revision, and which of them are workbooks (22, here the first) or print no revision (28, here the last).
 */
function received(number: number): UwmGuidelineDocument {
  const id = `uwm-${String(number).padStart(3, "0")}`;
  const matrix = MATRICES[number];
  const workbook = matrix ? matrix.fileName.endsWith(".xlsx") : number <= 29;
  const fileName = `${DRAFTS.has(number) ? "REDLINE " : ""}${id}.${workbook ? "xlsx" : "pdf"}`;
  return {
    id,
    fileName,
    sha256: "0".repeat(64),
    ...(workbook ? { sheets: ["Sheet1"] } : { pages: PAGES[number] ?? 1 }),
    ...(number < 66 && { printedRevision: "00.00.0000" }),
    usage: usageOf(number),
    ...matrix,
  };
}

function usageOf(number: number): UwmGuidelineDocument["usage"] {
  if (MATRICES[number]) return "partial-executable-matrix";
  if (HISTORICAL.has(number)) return "historical-reference";
  return DRAFTS.has(number) ? "draft-reference" : "reference";
}

export const documents: readonly UwmGuidelineDocument[] = Array.from({ length: 99 }, (_, index) => received(index + 1));
