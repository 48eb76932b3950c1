import { degrees, PDFDocument, rgb, StandardFonts } from "pdf-lib";

const LETTER: [number, number] = [612, 792];

const PARAGRAPH = [
  "The borrower's income was verified with the employer by telephone on February 3.",
  "Deposits above half of the monthly income need a letter of explanation and a source.",
  "Reserves of six months remain after closing; the retirement account counts with 60 percent.",
];

type Options = { pages: number; size?: (page: number) => [number, number]; turn?: (page: number) => number };

async function letters({ pages, size = () => LETTER, turn = () => 0 }: Options): Promise<PDFDocument> {
  const pdf = await PDFDocument.create();
  const font = await pdf.embedFont(StandardFonts.Helvetica);
  const bold = await pdf.embedFont(StandardFonts.HelveticaBold);
  for (let number = 1; number <= pages; number++) {
    const page = pdf.addPage(size(number));
    const { height } = page.getSize();
    page.drawText(`Underwriting memo, sheet ${number}`, { x: 56, y: height - 80, size: 18, font: bold });
    for (let line = 0; line < 3 * Math.floor((height - 160) / 60); line++)
      page.drawText(`${line + 1}. ${PARAGRAPH[line % 3]}`, { x: 56, y: height - 120 - 20 * line, size: 10, font });
    page.setRotation(degrees(turn(number)));
  }
  return pdf;
}

async function application(): Promise<PDFDocument> {
  const pdf = await letters({ pages: 1, size: () => [612, 200] });
  const page = pdf.addPage(LETTER);
  const form = pdf.getForm();
  const answers = { Borrower: "Dana Whitfield", Employer: "Larkfield Dental", "Monthly Income": "$8,450.00" };
  page.drawText("Application", { x: 56, y: 700, size: 18 });
  Object.entries(answers).forEach(([label, answer], row) => {
    page.drawText(label, { x: 56, y: 656 - 40 * row, size: 10 });
    const field = form.createTextField(label);
    field.setText(answer);
    field.addToPage(page, { x: 170, y: 648 - 40 * row, width: 240, height: 22, borderColor: rgb(0.7, 0.7, 0.75) });
  });
  const agreed = form.createCheckBox("Agreed");
  agreed.addToPage(page, { x: 56, y: 520, width: 14, height: 14 });
  agreed.check();
  page.drawText("I authorize the lender to verify these facts.", { x: 80, y: 523, size: 10 });
  return pdf;
}

const SIZES: [number, number][] = [LETTER, [612, 1008], [420, 595], [792, 612], [252, 144]];

/** Each drawn when it is asked for. */
export const SAMPLE_PDFS: Record<string, () => Promise<PDFDocument>> = {
  "Five Pages": () => letters({ pages: 5 }),
  "Filled-In Form": application,
  "Mixed Sizes": () => letters({ pages: 10, size: (page) => SIZES[page % 5] ?? LETTER }),
  "Stored Turns": () => letters({ pages: 4, turn: (page) => [0, 90, 180, 270][page - 1] ?? 0 }),
  "300 Pages": () => letters({ pages: 300 }),
};

/** The address of a sample; nothing for a name that has none. */
export async function drawSample(name: string): Promise<string | undefined> {
  if (name === "Damaged") return URL.createObjectURL(new Blob(["%PDF-1.7"]));
  const pdf = await SAMPLE_PDFS[name]?.();
  if (!pdf) return;
  const bytes = (await pdf.save()) as Uint8Array<ArrayBuffer>;
  return URL.createObjectURL(new Blob([bytes], { type: "application/pdf" }));
}
