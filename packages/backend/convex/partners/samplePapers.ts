/*
 * Lays out one or more kinds of paper as sheets of a single shared document. drawPapers starts the
 * document, then for each entry looks up its kind in a table, opens a part and hands the document
 * to that kind's draw function, which adds the sheets; finishing comes last, after the final
 * paper. Mere decoration is placed with text, while whatever a reader should find is placed with
 * value, which takes the field and its printed words in one call. Amounts and filler lines are
 * computed from the facts and from sheet and line numbers, without chance, so equal facts yield
 * equal contents.
 */
import { dollarText, roundToCent } from "@velto/utils/money";
import type { ReadField, ReadPart } from "./documentReading";
import { type DrawnPapers, type Paper, type Sheet, startPaper } from "./paperSheets";

// Draws papers such as borrowers send, for the demonstration and for people who try the program. Every name and figure
// is invented. Each paper comes with a reader's answer, so that a field's box lies on the very words it was read from.

export const PAPER_KINDS = ["paystub", "w2", "bank_statement", "tax_return", "drivers_license", "letter"] as const;
export type PaperKind = (typeof PAPER_KINDS)[number];

/**
 * One set of facts can serve several kinds, and the papers then agree because their amounts derive
 * from the same income: 8000 a month gives 4000 gross on a paystub and 96000 on both the W-2 and
 * the tax return.
 */
export interface PaperFacts {
  borrower: string;
  address: string;
  employer: string;
  /** Dollars a month. */
  income: number;
  /** The paper's date: "2026-02-13". */
  date: string;
  /** The title of a letter. */
  title?: string;
  /** How many sheets a long paper has, and those that got lost. */
  sheets?: number;
  /**
   * Sheet numbers counted from 1. Only drawBankStatement leaves sheets out; the other kinds ignore
   * this.
   */
  missing?: readonly number[];
  /** Stored lying on its side, as scanners do. */
  turned?: boolean;
}

/**
 * "2026-02-13" becomes "02/13/2026". It works on the text alone, so no time zone can shift the
 * day, and text of another shape comes back unchanged.
 */
const shownDate = (date: string) => date.replace(/^(\d+)-(\d+)-(\d+)$/, "$2/$3/$1");
const yearOf = (date: string) => Number(date.slice(0, 4));

const LEFT = 54;
const RIGHT = 558;

function head(sheet: Sheet, issuer: string, name: string) {
  sheet.text(LEFT, 70, issuer, { size: 15, bold: true });
  sheet.text(RIGHT, 70, name, { size: 11, faint: true, end: true });
  sheet.line(LEFT, 84, RIGHT - LEFT);
}

/**
 * The field's value is the reader's answer and shown is what gets printed. They may differ, as
 * with "4417" beside "ending in 4417", or true beside "Yes".
 */
type Row = [label: string, field: Pick<ReadField, "key" | "value">, shown: string];

/** Facts one below the other, each with its label beside it. */
function rows(sheet: Sheet, top: number, entries: Row[], column = LEFT + 190) {
  // Rows lie 22 apart and nothing checks what is below them. In drawPaystub three rows from 112
  // end at 156 and the address follows at 178, so a fourth row would land on it.
  entries.forEach(([label, field, shown], index) => {
    const y = top + 22 * index;
    sheet.text(LEFT, y, label, { faint: true });
    sheet.value(column, y, field, shown);
  });
}

/**
 * Adds its own sheets to the paper and uses only the facts it needs. Defaults for the number of
 * sheets belong to each function: two for statements and tax returns, one for letters.
 */
type Draw = (paper: Paper, facts: PaperFacts) => void;

const drawPaystub: Draw = (paper, { borrower, address, employer, income, date, turned }) => {
  const sheet = paper.addSheet({ turned });
  const gross = roundToCent(income / 2);
  // Full months before the paper's own, so February gives 1 and January 0.
  const months = Number(date.slice(5, 7)) - 1;
  // Two paydays a month are assumed, the second counted from the 15th. With an income of 8000,
  // February 13 gives 8000 + 1 × 4000 = 12000, and February 15 gives 16000.
  const toDate = roundToCent(income * months + (Number(date.slice(8)) > 14 ? 2 : 1) * gross);
  const withheld = { "Federal Income Tax": 0.128, "Social Security": 0.062, Medicare: 0.0145, "Health Plan": 0.03 };
  sheet.value(LEFT, 70, { key: "employer_name", value: employer }, employer, { size: 15, bold: true });
  sheet.text(RIGHT, 70, "Earnings Statement", { size: 11, faint: true, end: true });
  sheet.line(LEFT, 84, RIGHT - LEFT);
  rows(sheet, 112, [
    ["Employee", { key: "employee_name", value: borrower }, borrower],
    ["Pay Date", { key: "pay_date", value: date }, shownDate(date)],
    ["Period Ending", { key: "pay_period_end_date", value: date }, shownDate(date)],
  ]);
  sheet.text(LEFT, 178, address, { faint: true, size: 9 });
  sheet.text(LEFT, 226, "Earnings", { bold: true });
  sheet.text(400, 226, "This Period", { end: true, faint: true });
  sheet.text(RIGHT, 226, "Year to Date", { end: true, faint: true });
  sheet.line(LEFT, 234, RIGHT - LEFT);
  sheet.text(LEFT, 254, "Salary, twice a month");
  sheet.value(400, 254, { key: "gross_pay", value: gross }, dollarText(gross), { end: true });
  sheet.value(RIGHT, 254, { key: "year_to_date_gross_earnings", value: toDate }, dollarText(toDate), { end: true });
  sheet.text(LEFT, 300, "Deductions", { bold: true });
  sheet.line(LEFT, 308, RIGHT - LEFT);
  // The same shares apply to both columns. Four lines end at 388, above the rule at 412; a fifth
  // would sit at 408, right against it.
  Object.entries(withheld).forEach(([label, share], index) => {
    sheet.text(LEFT, 328 + 20 * index, label);
    sheet.text(400, 328 + 20 * index, dollarText(roundToCent(gross * share)), { end: true });
    sheet.text(RIGHT, 328 + 20 * index, dollarText(roundToCent(toDate * share)), { end: true });
  });
  // The shares add up to 0.2345, so a gross of 4000 leaves 4000 × 0.7655 = 3062. A deduction added
  // to withheld lowers this without further change.
  const net = roundToCent(gross * (1 - Object.values(withheld).reduce((sum, share) => sum + share)));
  sheet.line(LEFT, 412, RIGHT - LEFT);
  sheet.text(LEFT, 434, "Net Pay", { bold: true });
  sheet.value(400, 434, { key: "net_pay", value: net }, dollarText(net), { bold: true, end: true });
};

const drawW2: Draw = (paper, { borrower, address, employer, income, date, turned }) => {
  const sheet = paper.addSheet({ turned });
  // The statement covers the year before the paper's date: one dated 2026 is for 2025.
  const year = yearOf(date) - 1;
  const wages = roundToCent(income * 12);
  const withheld = roundToCent(wages * 0.128);
  head(sheet, "Wage and Tax Statement", "Copy B, for the employee");
  rows(sheet, 118, [
    ["Tax Year", { key: "tax_year", value: String(year) }, String(year)],
    ["Employer's Name", { key: "employer_name", value: employer }, employer],
    ["Employee's Name", { key: "employee_name", value: borrower }, borrower],
    ["Wages, Tips, Other Compensation", { key: "wages", value: wages }, dollarText(wages)],
    ["Federal Income Tax Withheld", { key: "federal_income_tax_withheld", value: withheld }, dollarText(withheld)],
  ]);
  sheet.text(LEFT, 250, address, { faint: true, size: 9 });
};

const PAYEES = ["Grocery Corner", "City Water", "Fuel Stop 14", "Pharmacy", "Rent", "Phone Company", "Garden Center"];

const drawBankStatement: Draw = (paper, { borrower, employer, income, date, sheets = 2, missing = [], turned }) => {
  const balance = roundToCent(income * 1.4);
  for (let number = 1; number <= sheets; number++) {
    // A lost sheet is skipped but still counted, so the footers betray the gap: with sheet 2 of 3
    // missing they read "Page 1 of 3" and "Page 3 of 3". The account's fields are only on sheet 1,
    // so losing that one leaves the reader without them.
    if (missing.includes(number)) continue;
    const sheet = paper.addSheet({ turned });
    head(sheet, "Harborlight Bank", "Checking Account");
    if (number === 1) {
      rows(sheet, 112, [
        ["Account Holder", { key: "account_holder", value: borrower }, borrower],
        ["Account Number", { key: "account_number", value: "4417" }, "ending in 4417"],
        ["Statement Date", { key: "statement_date", value: date }, shownDate(date)],
        ["Ending Balance", { key: "ending_balance", value: balance }, dollarText(balance)],
      ]);
    }
    for (let line = 0; line < 20; line++) {
      const y = 230 + 22 * line;
      // Stays within 1 to 28, so the day exists in every month.
      const day = String(1 + ((number * 3 + line) % 28)).padStart(2, "0");
      // Payroll appears on the fifth line of sheets 1, 5, 9 and so on.
      const isPay = line === 4 && number % 4 === 1;
      sheet.text(LEFT, y, `${date.slice(5, 7)}/${day}`, { faint: true });
      sheet.text(LEFT + 60, y, isPay ? `Payroll ${employer}` : (PAYEES[(number * 5 + line) % PAYEES.length] ?? ""));
      // Spending runs from -18.35 to -277.35. The first line of sheet 1 gives 131 % 260 = 131,
      // hence -149.35.
      const amount = isPay ? income / 2 : -(18 + ((number * 131 + line * 47) % 260) + 0.35);
      sheet.text(RIGHT, y, dollarText(roundToCent(amount)), { end: true });
    }
    // The note goes on sheet 3, or on the last one of a shorter statement. If that sheet is
    // missing, so is the note.
    if (number === Math.min(3, sheets))
      sheet.text(LEFT, 700, "Deposit of $4,200.00 by transfer from an account at another bank.");
    sheet.text(sheet.width / 2 - 26, 752, `Page ${number} of ${sheets}`, { faint: true, size: 9 });
  }
};

const SCHEDULES = ["Interest and Dividends", "Additional Income", "Itemized Deductions", "Credits", "Worksheet"];

const drawTaxReturn: Draw = (paper, { borrower, address, income, date, sheets = 2, turned }) => {
  const year = yearOf(date) - 1;
  const gross = roundToCent(income * 12);
  const tax = roundToCent(gross * 0.141);
  for (let number = 1; number <= sheets; number++) {
    const sheet = paper.addSheet({ turned });
    // Sheet 2 takes the first name and sheet 7 takes it again. On sheet 1 the index is -1 and
    // finds nothing, which does no harm because its heading shows the year instead.
    const schedule = SCHEDULES[(number - 2) % SCHEDULES.length];
    head(sheet, "Individual Income Tax Return", number === 1 ? String(year) : `${schedule}, ${year}`);
    if (number === 1) {
      rows(sheet, 118, [
        ["Taxpayer", { key: "taxpayer_name", value: borrower }, borrower],
        ["Tax Year", { key: "tax_year", value: String(year) }, String(year)],
        ["Filing Status", { key: "filing_status", value: "Married filing jointly" }, "Married filing jointly"],
        ["Adjusted Gross Income", { key: "adjusted_gross_income", value: gross }, dollarText(gross)],
      ]);
      sheet.text(LEFT, 226, address, { faint: true, size: 9 });
    } else if (number === Math.min(3, sheets)) {
      // Total tax comes on sheet 3, or on sheet 2 of a two-sheet return. A single sheet takes the
      // branch above, so it has no such field.
      rows(sheet, 118, [["Total Tax", { key: "total_tax", value: tax }, dollarText(tax)]]);
    }
    for (let line = 0; line < 18; line++) {
      const y = 270 + 24 * line;
      sheet.text(LEFT, y, `${line + 1}`, { faint: true });
      sheet.text(LEFT + 24, y, `Amount from line ${((line * 7 + number) % 30) + 1} of the schedule before`);
      sheet.text(RIGHT, y, dollarText((line * 37 * number) % 900), { end: true });
    }
    sheet.text(sheet.width / 2 - 26, 752, `Page ${number} of ${sheets}`, { faint: true, size: 9 });
  }
};

const drawLicense: Draw = (paper, { borrower, address, date, turned }) => {
  // A card is only 432 wide, so it has its own margins of 24: RIGHT, at 558, would fall outside
  // it.
  const sheet = paper.addSheet({ width: 432, height: 272, turned });
  // Always four years after the paper's year, so a date in 2026 gives "2030-08-21".
  const expiry = `${yearOf(date) + 4}-08-21`;
  sheet.text(24, 40, "Driver License", { size: 16, bold: true });
  sheet.line(24, 52, 384);
  const entries: Row[] = [
    ["Name", { key: "full_name", value: borrower }, borrower],
    ["Number", { key: "license_number", value: "D 417 220 968" }, "D 417 220 968"],
    ["Expires", { key: "expiration_date", value: expiry }, shownDate(expiry)],
    ["Address", { key: "address", value: address }, address],
    ["Organ Donor", { key: "organ_donor", value: true }, "Yes"],
  ];
  entries.forEach(([label, field, shown], index) => {
    sheet.text(24, 84 + 28 * index, label, { faint: true, size: 9 });
    sheet.value(104, 84 + 28 * index, field, shown, { size: 11 });
  });
};

const drawLetter: Draw = (paper, { borrower, address, date, title = "Letter", sheets = 1, turned }) => {
  for (let number = 1; number <= sheets; number++) {
    const sheet = paper.addSheet({ turned });
    head(sheet, title, shownDate(date));
    if (number === 1) {
      rows(sheet, 118, [
        ["Regarding", { key: "borrower_name", value: borrower }, borrower],
        ["Date", { key: "document_date", value: date }, shownDate(date)],
      ]);
      sheet.text(LEFT, 166, address, { faint: true, size: 9 });
    }
    for (let line = 0; line < 16; line++)
      sheet.text(
        LEFT,
        210 + 20 * line,
        `${line + 1}. The parties agree to what is set out on sheet ${number} of this paper.`,
      );
  }
};

interface PaperType {
  name: string;
  /** The collections under which the workspace lists it. */
  collections: ReadPart["collections"];
  draw: Draw;
}

/**
 * The Record type demands an entry for each kind, so a kind added to PAPER_KINDS won't compile
 * until it has a name, collections and a draw function here.
 */
export const PAPER_TYPES: Record<PaperKind, PaperType> = {
  paystub: { name: "Paystub", collections: ["income"], draw: drawPaystub },
  w2: { name: "W-2", collections: ["income"], draw: drawW2 },
  bank_statement: { name: "Bank Statement", collections: ["assets"], draw: drawBankStatement },
  tax_return: { name: "Tax Return", collections: ["income"], draw: drawTaxReturn },
  drivers_license: { name: "Driver License", collections: ["identity"], draw: drawLicense },
  letter: { name: "Letter", collections: ["other"], draw: drawLetter },
};

/** Draws these papers into one file, one after the other, with what a reader finds in each. */
export async function drawPapers(papers: readonly { kind: PaperKind; facts: PaperFacts }[]): Promise<DrawnPapers> {
  // A paystub and a W-2 without titles of their own give "Paystub and W-2".
  const paper = await startPaper(papers.map(({ kind, facts }) => facts.title ?? PAPER_TYPES[kind].name).join(" and "));
  for (const { kind, facts } of papers) {
    const { name, collections, draw } = PAPER_TYPES[kind];
    // The part is opened before drawing, since the draw function receives only the paper and the
    // facts and never learns its kind or collections.
    paper.beginPart({ title: facts.title ?? name, documentCode: kind, collections });
    draw(paper, facts);
  }
  return paper.finish();
}
