/*
 * Fills two demo loans with documents: one shows many different states, the other is a long list
 * of eighty. The descriptions are constants; an action draws each one as a PDF and stores it,
 * since files can be stored from an action but not from a mutation. A mutation then inserts the
 * document rows with their extractions, processing runs and review threads. The two steps are
 * joined by position, so both must see the same list in the same order. Titles serve as identity,
 * both for linking a part to its upload and for noticing that a loan already has its documents.
 */
import { fullNameOf } from "@velto/loan/people/full-name";
import type { Id } from "../_generated/dataModel";
import type { ActionCtx, MutationCtx, QueryCtx } from "../_generated/server";
import { addDocumentFile } from "../documentProcessing";
import { namesIn } from "../lib/documents/loanDocument";
import type { NewRow } from "../lib/rows";
import type { ReadPart } from "../partners/documentReading";
import { drawPapers, PAPER_TYPES, type PaperFacts, type PaperKind } from "../partners/samplePapers";
import { SAMPLE_FACTS } from "../partners/sampleReader";
import { DAY, demoBorrowers } from "./facts";
import { loanWithKey } from "./loans";
import { DEMO_LOANS } from "./loanTable";
import type { Demo } from "./people";

type Row = NewRow<"documents">;

/**
 * One entry describes both what is drawn and what is stored. Unless its row names a kind, it
 * counts as an ordinary recognized document and gets an extraction.
 */
interface DemoDocument {
  /**
   * Should be unique within a loan, because it is the key by which "from" finds an upload.
   */
  title: string;
  /** Days since the document came. */
  age: number;
  /** The papers that are drawn; several for an upload that held several documents. */
  papers: { kind: PaperKind; facts?: Partial<PaperFacts> }[];
  /**
   * Spread over the defaults, so a field given here wins, even when it is explicitly undefined as
   * with some stages.
   */
  row?: Partial<Omit<Row, "title" | "updatedAt">>;
  /** The title of the upload it came with. */
  from?: string;
  /** Waits for the admin's review. */
  forReview?: true;
  /** One value wasn't found. */
  gap?: true;
  /**
   * Words alternate between the reviewer, who begins, and the loan officer. A stale thread is
   * anchored to another rendition than the stored file.
   */
  threads?: { status: "open" | "resolved"; at: [page: number, x: number, y: number]; stale?: true; words: string[] }[];
}

/**
 * Wraps a single paper in the list that DemoDocument expects.
 */
const paper = (kind: PaperKind, facts?: Partial<PaperFacts>) => [{ kind, facts }];

/** The fields of an ordinary document: recognized, and listed where its paper belongs. */
const recognised = ({ papers: [first] }: DemoDocument): Partial<Row> => {
  // Only the first paper decides the code and the collections; an empty list counts as a letter.
  const kind = first?.kind ?? "letter";
  return { kind: "logical_document", stage: "ready", documentCode: kind, collections: PAPER_TYPES[kind].collections };
};

/**
 * An upload that stands at the given stage. It names its collection itself, since recognised isn't
 * applied to uploads.
 */
const upload = (title: string, age: number, stage: string): DemoDocument => ({
  title,
  age,
  papers: paper("bank_statement"),
  row: { kind: "upload_source", stage, collection: "other" },
});

/** One of everything that the workspace can show. */
const EVERYTHING: DemoDocument[] = [
  {
    title: "Tax Return 2025",
    age: 9,
    papers: paper("tax_return", { sheets: 12 }),
    threads: [
      { status: "open", at: [1, 0.62, 0.22], words: ["Does this include the rental income?", "It does, see sheet 3."] },
      { status: "resolved", at: [3, 0.5, 0.15], words: ["Total tax matches the transcript."] },
      { status: "open", at: [1, 0.4, 0.5], stale: true, words: ["Line 10 was cut off in the first scan."] },
    ],
  },
  {
    title: "Paystub, Second Half of January",
    age: 4,
    papers: paper("paystub", { turned: true }),
    row: { entityType: "employer" },
  },
  {
    title: "Bank Statement with Payroll",
    age: 6,
    papers: paper("bank_statement", { sheets: 3 }),
    row: { collections: ["assets", "income"], entityType: "account" },
  },
  { title: "W-2 of an Earlier Job", age: 3, papers: paper("w2"), row: { entityType: "employer", unmatched: true } },
  { title: "Gym Contract", age: 12, papers: paper("letter"), row: { notRelevant: true, unmatched: true } },
  {
    title: "Gift Letter",
    age: 1,
    papers: paper("letter"),
    row: { collections: ["assets"], stage: "needs_review" },
    forReview: true,
    gap: true,
  },
  {
    title: "Income Documents.pdf",
    age: 5,
    papers: [{ kind: "paystub" }, { kind: "w2" }],
    row: { kind: "upload_source", stage: "ready", collection: "income" },
  },
  {
    title: "Paystub, First Half of January",
    age: 5,
    papers: paper("paystub"),
    from: "Income Documents.pdf",
    row: { entityType: "employer" },
  },
  { title: "W-2 2025", age: 5, papers: paper("w2"), from: "Income Documents.pdf", row: { entityType: "employer" } },
  ...["received", "hashing", "splitting", "classifying", "extracting"].map((stage, index) =>
    upload(`Scan ${index + 1}.pdf`, 0.01 * (index + 1), stage),
  ),
  upload("Scan from the Phone.pdf", 2, "failed"),
  {
    title: "Appraisal of 2019",
    age: 40,
    papers: paper("letter", { sheets: 4 }),
    row: { kind: "stored_document", stage: undefined, collection: "property", canProcessWithOcr: true },
  },
  {
    title: "Borrower Authorization",
    age: 8,
    papers: paper("letter"),
    row: {
      kind: "generated_document",
      stage: undefined,
      collection: "forms_disclosures",
      signingStatus: "partially_signed",
      signedCount: 1,
      totalCount: 2,
    },
  },
  {
    title: "Loan Estimate",
    age: 7,
    papers: paper("letter", { sheets: 3 }),
    row: {
      kind: "loan_estimate",
      stage: undefined,
      collection: "forms_disclosures",
      signingStatus: "signed",
      signedCount: 2,
      totalCount: 2,
    },
  },
  { title: "Driver License", age: 10, papers: paper("drivers_license") },
];

/**
 * The position sets the age in MANY: each step down the list adds 30 days, so January's statement
 * is 5 days old and December's 335.
 */
const MONTHS = [
  "January",
  "February",
  "March",
  "April",
  "May",
  "June",
  "July",
  "August",
  "September",
  "October",
  "November",
  "December",
];

/**
 * Each title becomes a letter filed in the collection of its group. Ages restart in each group at
 * 12 days and grow by 3.
 */
const LETTERS: [collection: ReadPart["collections"][number], titles: string[]][] = [
  ["credit", ["Letter on the Medical Collection", "Proof of the Paid Card", "Dispute Result", "Student Loan Terms"]],
  [
    "property",
    [
      "Purchase Contract",
      "Counter Offer",
      "Inspection Report",
      "Appraisal",
      "Homeowners Insurance",
      "Survey",
      "Title Commitment",
    ],
  ],
  ["identity", ["Passport", "Social Security Card", "Utility Bill"]],
  ["other", ["Moving Estimate", "Letter from the Seller", "Divorce Decree"]],
  [
    "forms_disclosures",
    [
      "Borrower Authorization",
      "Intent to Proceed",
      "Privacy Notice",
      "Anti-Steering Disclosure",
      "Service Providers",
      "Closing Checklist",
    ],
  ],
];

/** Eighty papers of a busy file. One statement lacks a sheet. */
const MANY: DemoDocument[] = [
  {
    title: "Bank Statement, Harborlight",
    age: 3,
    papers: paper("bank_statement", { sheets: 8, missing: [5] }),
    row: { entityType: "account" },
  },
  ...MONTHS.flatMap((month, index) => [
    {
      title: `Paystub, ${month} 15`,
      age: 20 + 30 * index,
      papers: paper("paystub"),
      row: { entityType: "employer" as const },
    },
    {
      title: `Paystub, ${month} 28`,
      age: 7 + 30 * index,
      papers: paper("paystub"),
      row: { entityType: "employer" as const },
    },
    {
      title: `Bank Statement, ${month}`,
      age: 5 + 30 * index,
      papers: paper("bank_statement"),
      row: { entityType: "account" as const },
    },
  ]),
  ...[2025, 2024, 2023].flatMap((year, index) => [
    { title: `Tax Return ${year}`, age: 30 + 365 * index, papers: paper("tax_return", { sheets: 4 }) },
    { title: `W-2 ${year}`, age: 31 + 365 * index, papers: paper("w2"), row: { entityType: "employer" as const } },
  ]),
  ...LETTERS.flatMap(([collection, titles]) =>
    titles.map((title, index) => ({
      title,
      age: 12 + 3 * index,
      papers: paper("letter"),
      row: { collections: [collection] },
    })),
  ),
  { title: "Driver License", age: 60, papers: paper("drivers_license") },
];

/**
 * The number of documents to which filled brings a list.
 */
const MOST = 80;
/**
 * MANY has 67 entries, so 13 deposit slips are added, aged 15 to 27 days. A list that is already
 * longer stays whole, because Array.from treats a negative length as zero.
 */
const filled = (documents: DemoDocument[]) => [
  ...documents,
  ...Array.from({ length: MOST - documents.length }, (_, index) => ({
    title: `Deposit Slip ${index + 1}`,
    age: 15 + index,
    papers: paper("letter"),
    row: { collections: ["assets"] },
  })),
];

/**
 * Keyed by loan key; for other loans nothing is drawn or added. Within a list, an upload has to
 * come before the documents that name it in "from".
 */
export const DEMO_DOCUMENTS: Record<string, DemoDocument[]> = { "LAK-030": EVERYTHING, "LAK-018": filled(MANY) };

/** The loan, if it has none of its demonstration documents yet. */
async function loanWithoutDocuments(ctx: QueryCtx, orgId: Id<"organizations">, loanKey: string) {
  const loan = await loanWithKey(ctx, orgId, loanKey);
  // A key without an entry gives an empty set, which no stored title can match.
  const titles = new Set(DEMO_DOCUMENTS[loanKey]?.map(({ title }) => title));
  const known = loan
    ? await ctx.db
        .query("documents")
        .withIndex("by_loanId", (q) => q.eq("loanId", loan._id))
        .collect()
    : [];
  // A single matching title is enough to return null, so a repeated run adds nothing, while
  // documents with other titles don't stand in the way.
  return loan && !known.some(({ title }) => titles.has(title)) ? loan : null;
}

/** The papers of a document as they are drawn. */
const demoPapers = ({ title, age, papers }: DemoDocument, borrower: string, now: number) =>
  papers.map(({ kind, facts }) => ({
    kind,
    facts: {
      ...SAMPLE_FACTS,
      borrower,
      date: new Date(now - (age + 2) * DAY).toISOString().slice(0, 10),
      title: papers.length === 1 && kind === "letter" ? title : undefined,
      ...facts,
    },
  }));

/** Draws the papers of one loan and stores them. */
export async function drawDemoDocuments(ctx: ActionCtx, loanKey: string, now: number): Promise<DrawnDocument[]> {
  // An unknown key isn't an error: the borrower's name is then empty.
  const loan = DEMO_LOANS.find(({ key }) => key === loanKey);
  const [borrower] = loan ? demoBorrowers(loan, 1) : [];
  const name = borrower ? fullNameOf(borrower) : "";
  // Promise.all returns the results in the order of the list, whichever drawing finishes first.
  // addDemoDocuments relies on that order.
  return Promise.all(
    (DEMO_DOCUMENTS[loanKey] ?? []).map(async (document) => {
      // All papers of a document go into one PDF. Each is dated two days before the document came,
      // and only a letter that stands alone has the document's title printed on it.
      const { bytes, parts } = await drawPapers(demoPapers(document, name, now));
      const storageId = await ctx.storage.store(new Blob([bytes], { type: "application/pdf" }));
      // The fields of all parts become one list, so an upload of a paystub and a W-2 carries those
      // of both.
      return { storageId, size: bytes.byteLength, fields: parts.flatMap(({ fields }) => fields) };
    }),
  );
}

/**
 * What the action hands to the mutation for one document, matched by position rather than by
 * title.
 */
interface DrawnDocument {
  storageId: Id<"_storage">;
  size: number;
  fields: ReadPart["fields"];
}

/**
 * Does nothing if the loan is unknown, already has one of these titles, or the member "nora" is
 * missing. Each document is inserted before its extraction, run and threads, which need its id.
 */
export async function addDemoDocuments(
  ctx: MutationCtx,
  { orgId, members, now }: Demo,
  loanKey: string,
  drawn: DrawnDocument[],
): Promise<void> {
  const loan = await loanWithoutDocuments(ctx, orgId, loanKey);
  const reviewer = members.get("nora");
  const documents = DEMO_DOCUMENTS[loanKey] ?? [];
  if (!loan || !reviewer) return;
  // Grows as documents are inserted, so a "from" title resolves only if that upload came earlier
  // in the list; otherwise the source stays undefined.
  const ids = new Map<string, Id<"documents">>();
  for (const [index, document] of documents.entries()) {
    const { title, age, row, from, forReview, gap, threads = [] } = document;
    const file = drawn[index];
    // A document without a drawn file is skipped, and the index still moves on with the list.
    if (!file) continue;
    // The fields belong to the extraction; only the storage id and the size describe the file.
    const { fields, ...stored } = file;
    const storageKey = await addDocumentFile(ctx, loan.orgId, title, stored);
    // Rows of another kind start empty, so that an upload or a generated document doesn't inherit
    // the code, stage and collections of a recognized one.
    const base = row?.kind && row.kind !== "logical_document" ? {} : recognised(document);
    // The order of the spreads matters: recognized defaults first, then the fallback kind, then
    // the row's own values. What follows the row can't be overridden by it. Times are rounded
    // because ages may be fractions of a day.
    const documentId = await ctx.db.insert("documents", {
      ...base,
      kind: "logical_document",
      ...row,
      title,
      orgId: loan.orgId,
      loanId: loan._id,
      updatedAt: Math.round(now - age * DAY),
      storageKey,
      renditionKey: storageKey,
      sourceDocumentId: from ? ids.get(from) : undefined,
      reviewerMembershipId: forReview && reviewer._id,
      searchText: row?.kind === undefined ? namesIn(fields) : undefined,
    });
    ids.set(title, documentId);
    // Only documents whose row leaves the kind open have an extraction.
    if (row?.kind === undefined) {
      // For a gap the second field loses its value and its citations but keeps its place, so the
      // list stays the same length.
      const shown = gap
        ? fields.map((field, at) => (at === 1 ? { ...field, value: null, citations: [] } : field))
        : fields;
      await ctx.db.insert("documentExtractions", { documentId, fields: shown });
    }
    if (row?.kind === "upload_source") {
      // "ready" becomes completed and "failed" stays failed; every other stage, such as "hashing",
      // counts as running.
      const status = { ready: "completed", failed: "failed" }[row.stage ?? ""] ?? "running";
      await ctx.db.insert("documentProcessingRuns", {
        documentId,
        status: status as "running",
        startedAt: Math.round(now - age * DAY),
      });
    }
    for (const { status, at, stale, words } of threads) {
      const [pageNumber, x, y] = at;
      // The storage key is also the document's rendition key, so a current anchor matches the row,
      // while "first-scan" doesn't.
      const anchor = { pageNumber, x, y, renditionKey: stale ? "first-scan" : storageKey };
      const owner = { orgId: loan.orgId, loanId: loan._id, documentId };
      const threadId = await ctx.db.insert("documentReviewThreads", {
        ...owner,
        status,
        anchor,
        createdBy: reviewer._id,
      });
      // Without an assigned officer the reviewer writes both sides of the conversation.
      const officer = loan.assignedLoanOfficerId ?? reviewer._id;
      for (const [turn, body] of words.entries())
        await ctx.db.insert("documentReviewComments", {
          threadId,
          authorMembershipId: turn % 2 === 0 ? reviewer._id : officer,
          body,
        });
    }
  }
}
