/** A guideline document as received from the investor; the rules cite its `id` and `fileName`. */
interface RocketGuidelineDocument {
  /**
   * Key by which the guideline rules find a document. The lookup takes the first match, so ids
   * must be unique, and renaming one means changing the rules that cite it, or their module throws
   * while loading.
   */
  readonly id: string;
  readonly title: string;
  /**
   * Copied into the source of each rule that cites the document. Unless an entry gives its own, it
   * is the id with ".pdf", so a workbook has to state its name.
   */
  readonly fileName: string;
  readonly sha256: string;
  readonly bytes: number;
  /** Of a PDF. */
  readonly pages?: number;
  /** Of a workbook. */
  readonly sheets?: readonly string[];
  /**
   * The literal type admits this one id. The servicing rule for low-score FHA loans compares the
   * same number with the loan's current servicer.
   */
  readonly investorNmlsId: "3030";
  readonly receivedDate: string | null;
  readonly documentDate: string;
  /**
   * Null when no separate date is recorded; the date of the document is then the only one to go
   * by.
   */
  readonly effectiveDate: string | null;
  /**
   * Describes the document and does not switch rules on or off: the lookup by id ignores it. The
   * rules cite active documents and the one supplement, so a change of status here calls for a
   * look at the rules as well.
   */
  readonly status: "active" | "supplement" | "historical" | "unmapped" | "superseded" | "reference";
  /**
   * Id of the replacing document, given by the entry whose status is "superseded". It is a plain
   * string, so the compiler does not check that the id exists.
   */
  readonly supersededBy?: string;
  /** Product ids, or names of groups and programs. */
  readonly appliesTo: readonly string[];
  readonly note: string;
  /** Requirements that the rules enforce, with page or cells. */
  readonly implemented: readonly string[];
  /** Requirements that they leave to the underwriter. */
  readonly remaining: readonly string[];
}

/**
 * What an entry must or may say for itself. Picked fields keep their own optionality, so id,
 * title, document date, status and `appliesTo` are required, while pages, sheets and
 * `supersededBy` may be left out. The Partial lets an entry also replace any default, because
 * `received` spreads the entry last.
 */
type Known = Pick<
  RocketGuidelineDocument,
  "id" | "title" | "pages" | "sheets" | "documentDate" | "status" | "supersededBy" | "appliesTo"
> &
  Partial<RocketGuidelineDocument>;

/**
 * Stand-ins until the received files are read in again: the all-zero digest, the size 0, the missing date of receipt,
 * a file name made of the id, and empty notes and lists.
 */
const received = (document: Known): RocketGuidelineDocument => ({
  fileName: `${document.id}.pdf`,
  sha256: "0".repeat(64),
  bytes: 0,
  investorNmlsId: "3030",
  receivedDate: null,
  effectiveDate: null,
  note: "",
  implemented: [],
  remaining: [],
  ...document,
});

/**
 * Shared by the guide and the workbook that supplements it, so both always cover the same
 * products.
 */
const DSCR_PRODUCTS = ["rocket_pro:dt30", "rocket_pro:dit40"];

/**
 * Each entry passes through `received`, which fills in what it leaves out. The county limits, for
 * example, get a file name made from their id but keep their own effective date in place of the
 * default null. The lists of implemented requirements are text for readers and drive nothing, so
 * they have to be updated by hand together with the rules: "Cash-out proceeds (C79)" matches the
 * rule that cites cell C79.
 */
export const documents: readonly RocketGuidelineDocument[] = [
  received({
    id: "dscr-expansion-2026-04",
    title: "DSCR Expansion",
    fileName: "DSCR Expansion Changes (4_21_2026)_xlsx_DSCR Expansion Changes (4.21.2026).xlsx",
    sheets: ["DSCR"],
    documentDate: "2026-04-15",
    status: "supplement",
    appliesTo: DSCR_PRODUCTS,
    implemented: [
      "Credit score and leverage (C60:M68)",
      "Cash-out leverage (C70:M73)",
      "Cash-out proceeds (C79)",
      "Minimum loan amount (C81)",
    ],
  }),
  received({
    id: "dscr-2025-09-29",
    title: "Debt Service Coverage Ratio Guidelines",
    fileName: "DSCR) Guidelines 092925_pdf_Debt Service Coverage Ratio (DSCR) Guidelines Current.pdf",
    pages: 6,
    documentDate: "2025-09-29",
    status: "active",
    appliesTo: DSCR_PRODUCTS,
    implemented: [
      "Minimum ratio, maximum loan amount, credit score model and units (p. 1)",
      "Residency (p. 2)",
      "Derogatory credit, property types and subordinate financing (p. 5)",
    ],
  }),
  received({
    id: "escrow-2024-08-16",
    title: "Escrow Waiver",
    fileName: "Escrow Waiver_pdf_Escrow Waiver.pdf",
    pages: 26,
    documentDate: "2024-08-16",
    status: "active",
    appliesTo: ["Conventional", "Jumbo Smart", "VA", "Home Equity"],
    implemented: ["Conventional LTV (p. 3)", "VA LTV and credit score (p. 21)"],
  }),
  received({
    id: "county-limits-2025",
    title: "2025 County Loan Limits",
    pages: 102,
    documentDate: "2025-01-01",
    effectiveDate: "2025-01-01",
    status: "historical",
    appliesTo: [],
  }),
  received({
    id: "hel-2024-08-01",
    title: "Home Equity Loan Product Overview",
    fileName: "Home Equity Programs PDF_Home Equity Loan (HEL) Product Overview.pdf",
    pages: 19,
    documentDate: "2024-08-01",
    status: "active",
    appliesTo: ["Home Equity"],
    implemented: ["State restrictions (p. 6)", "Occupancy and property types (p. 16)", "Escrow (p. 18)"],
  }),
  received({
    id: "jumbo-payment-smart-2025-03-11",
    title: "Jumbo Payment Smart 40-Year Interest Only",
    pages: 8,
    documentDate: "2025-03-11",
    status: "unmapped",
    appliesTo: [],
  }),
  received({
    id: "nonqm-2026-02-17",
    title: "Rocket Non-QM Product Guidelines Version 7",
    fileName: "Non-QM Guide 040926_pdf_Non-QM Guide (1).pdf",
    pages: 10,
    documentDate: "2026-02-17",
    effectiveDate: "2026-02-17",
    status: "active",
    appliesTo: ["rocket_pro:nqt30", "rocket_pro:nit40"],
    implemented: [
      "Eligibility matrix with its footnotes, DTI, credit score model and units (p. 2)",
      "Residency (p. 3)",
      "Derogatory credit and property types (p. 4)",
    ],
  }),
  received({
    id: "nonqm-2025-07",
    title: "Rocket Non-QM Guidelines July 2025",
    pages: 16,
    documentDate: "2025-07-01",
    status: "superseded",
    supersededBy: "nonqm-2026-02-17",
    appliesTo: [],
  }),
  received({
    id: "fha-va-fico-2022-08-08",
    title: "FHA & VA FICO 580–619",
    fileName: "VA FHA FICO 8_8_22_pdf_VA FHA FICO 8.8.22.pdf",
    pages: 9,
    documentDate: "2022-08-08",
    status: "active",
    appliesTo: ["FHA", "VA"],
    implemented: [
      "FHA DTI and jumbo loans (p. 1)",
      "FHA servicing and cash-out (p. 2)",
      "VA DTI and jumbo loans (p. 3)",
    ],
  }),
  received({
    id: "va-irrrl-2022-08-08",
    title: "VA IRRRL",
    fileName: "VA IRRRL 8_8_22_pdf_VA IRRRL 8.8.22.pdf",
    pages: 19,
    documentDate: "2022-08-08",
    status: "active",
    appliesTo: ["VA IRRRL", "VA Credit Qualifying IRRRL"],
    implemented: ["West Virginia (p. 1)", "Occupancy of credit qualifying loans (p. 6)"],
  }),
  received({
    id: "va-refer-eligible-2022-08-04",
    title: "VA Refer/Eligible",
    pages: 9,
    documentDate: "2022-08-04",
    status: "reference",
    appliesTo: ["VA Manual Underwrite"],
  }),
];
