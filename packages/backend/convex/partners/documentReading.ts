import { literals } from "convex-helpers/validators";
import { type Infer, v } from "convex/values";

export const COLLECTIONS = [
  "income",
  "assets",
  "credit",
  "property",
  "identity",
  "other",
  "forms_disclosures",
] as const;

const vField = v.object({
  key: v.string(),
  value: v.union(v.string(), v.number(), v.boolean(), v.null()),
  citations: v.array(
    v.object({
      /** The page of the file that was read, from 1. */
      page: v.optional(v.number()),
      /** Shares of the page as it is shown, from its top left corner. */
      normalizedPolygon: v.optional(v.array(v.object({ x: v.number(), y: v.number() }))),
      referenceText: v.optional(v.string()),
    }),
  ),
});
export type ReadField = Infer<typeof vField>;

/** One document within a file. Without a code it wasn't recognised. */
export const vReadPart = v.object({
  title: v.string(),
  documentCode: v.optional(v.string()),
  collections: v.array(literals(...COLLECTIONS)),
  pages: v.array(v.number()),
  fields: v.array(vField),
});
export type ReadPart = Infer<typeof vReadPart>;

export const READING_STAGES = ["received", "hashing", "splitting", "classifying", "extracting"] as const;
export type ReadingStage = (typeof READING_STAGES)[number];

export interface ReadingRequest {
  runId: string;
  /** Expires after ten minutes. */
  fileUrl: string;
  /** Where the reader sends an answer that takes longer. */
  callbackUrl: string;
  fileName: string;
  /** 1 the first time that this document is read. */
  attempt: number;
  /** Whose loan it is. */
  borrower: string;
  content: () => Promise<ArrayBuffer>;
}

/** Recognises the documents in a file, with their facts and where each of them stands. */
export interface DocumentReader {
  /** The reader is asked when a document reaches this stage; the stages before it are handled here. */
  asksAt: ReadingStage;
  read: (request: ReadingRequest) => Promise<ReadPart[] | "later">;
}
