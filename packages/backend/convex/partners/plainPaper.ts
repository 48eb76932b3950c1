import { startPaper } from "./paperSheets";

const LEFT = 54;
const LINES_ON_A_SHEET = 34;

/** A report of headings and facts, as agencies send it. */
export async function plainPaper(
  title: string,
  lines: readonly (readonly [label: string, value?: string])[],
): Promise<Uint8Array<ArrayBuffer>> {
  const paper = await startPaper(title);
  for (let from = 0; from < Math.max(1, lines.length); from += LINES_ON_A_SHEET) {
    const sheet = paper.addSheet();
    sheet.text(LEFT, 64, title, { size: 17, bold: true });
    sheet.line(LEFT, 78, sheet.width - 2 * LEFT);
    for (const [index, [label, value]] of lines.slice(from, from + LINES_ON_A_SHEET).entries()) {
      const y = 106 + index * 19;
      sheet.text(LEFT, y, label, value === undefined ? { bold: true, size: 11 } : { faint: true });
      if (value !== undefined) sheet.text(LEFT + 190, y, value);
    }
  }
  return (await paper.finish()).bytes;
}
