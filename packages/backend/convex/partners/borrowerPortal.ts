import { fetchWithin } from "@velto/utils/fetch-within";
import { v } from "convex/values";
import { fail } from "../lib/errors";
import { choosePartner, type PartnerAccess } from "./choosePartner";
import { isSandbox } from "./sandbox";

export interface LetterRequest {
  /** A request whose answer got lost is repeated with the same id, so that the borrower is asked once. */
  id: string;
  /** The portal's reports name the loan by this id. */
  loanId: string;
  loanKey: string;
  borrower: { name: string; email?: string | undefined; phone?: string | undefined };
  /** What the letter is to explain. */
  prompt: string;
}

/** Where borrowers see what is asked of them, hand in documents and sign. What they do there is reported to `/portal`. */
interface BorrowerPortal {
  askForLetter(request: LetterRequest): Promise<void>;
}

const LONGEST_ANSWER = 30_000;

const client = ({ address, key }: PartnerAccess): BorrowerPortal => ({
  async askForLetter(request) {
    const response = await fetchWithin(LONGEST_ANSWER, `${address}/letters`, {
      method: "POST",
      headers: { "content-type": "application/json", authorization: `Bearer ${key}` },
      body: JSON.stringify({ ...request, reportUrl: `${process.env.CONVEX_SITE_URL}/portal` }),
    }).catch(() => null);
    if (!response?.ok) fail("The borrower portal didn't answer.");
  },
});

/** No borrower uses it: `POST /sandbox/document` plays what they hand in. */
const standIn: BorrowerPortal = {
  async askForLetter() {},
};

export const hasBorrowerPortal = (): boolean => Boolean(process.env.BORROWER_PORTAL_ADDRESS) || isSandbox();

export const borrowerPortal = () =>
  choosePartner({ settings: "BORROWER_PORTAL", client, standIn, missing: "No borrower portal is connected." });

/** A borrower has handed in a document, or a paper was laid out to be signed, or was signed by one more. */
export const vPortalReport = v.object({
  loanId: v.string(),
  document: v.object({
    /** The portal's id. Later reports of the same document have the same one. */
    id: v.string(),
    title: v.string(),
    /** In base64. A known document brings it only when it has changed, as the signed copy has. */
    pdf: v.optional(v.string()),
    /**
     * In place of `pdf` for more than 15 MB, as scans of telephones are: an address of the portal where the file can be
     * fetched with the portal's key.
     */
    pdfUrl: v.optional(v.string()),
    /** Of a paper to be signed. */
    signatures: v.optional(v.object({ given: v.number(), wanted: v.number() })),
    isLoanEstimate: v.optional(v.boolean()),
    /** For a letter of explanation: the id under which it was asked for. */
    letterId: v.optional(v.string()),
  }),
});
