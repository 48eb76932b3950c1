import type { NameParts } from "@velto/loan/people/full-name";
import { fetchWithin } from "@velto/utils/fetch-within";
import type { Doc } from "../_generated/dataModel";
import { choosePartner, type PartnerAccess } from "./choosePartner";

export interface ExportedLoan {
  /** What is decided there later names the loan so. */
  loanId: string;
  /** Its number there, once it was handed over: what comes now is newer. */
  ariveLoanId?: string | undefined;
  loanKey: string;
  borrowers: (NameParts & { email?: string; mobilePhone?: string })[];
  property?: { streetAddress: string; unitNumber?: string; city: string; state: string; zip: string };
  purpose?: string;
  loanAmountCents?: number;
}

/** The loan origination system that a company keeps its loans in. When it takes no loan, it fails with what it did instead. */
interface AriveConnection {
  /** Gives the loan's number there. */
  exportLoan(loan: ExportedLoan): Promise<string>;
}

const LONGEST_ANSWER = 60_000;

const client = ({ address, key }: PartnerAccess): AriveConnection => ({
  async exportLoan(loan) {
    const response = await fetchWithin(LONGEST_ANSWER, address, {
      method: "POST",
      headers: { "content-type": "application/json", authorization: `Bearer ${key}` },
      body: JSON.stringify({ ...loan, reportUrl: `${process.env.CONVEX_SITE_URL}/arive` }),
    }).catch(() => null);
    if (!response) throw new Error("it can't be reached");
    if (!response.ok) throw new Error(`it answered with status ${response.status}`);
    const { loanId } = (await response.json().catch(() => ({}))) as { loanId?: unknown };
    if (typeof loanId !== "string" || !loanId) throw new Error("it gave the loan no number");
    return loanId;
  },
});

/** Takes every loan but that of a borrower called "Fail". */
const standIn: AriveConnection = {
  async exportLoan({ loanKey, borrowers }) {
    if (borrowers.some(({ firstName, lastName }) => /fail/i.test(`${firstName} ${lastName}`)))
      throw new Error("it refused the loan");
    return `ARV-${loanKey.replace(/^.*-0*/, "")}`;
  },
};

export const ariveConnection = () =>
  choosePartner({ settings: "ARIVE", client, standIn, missing: "No connection to ARIVE is set up." });

/** Where ARIVE is connected, companies keep their loans there unless they have named another system. */
export const loanSystemOf = ({ los }: Doc<"organizations">): string | undefined =>
  los ?? (process.env.ARIVE_ADDRESS ? "arive" : undefined);
