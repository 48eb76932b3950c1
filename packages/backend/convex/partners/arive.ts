import { fetchWithin } from "@velto/utils/fetch-within";
import type { Doc } from "../_generated/dataModel";
import { choosePartner, type PartnerAccess } from "./choosePartner";
import { takeLoanFile } from "./loanFile";

/** A loan as it goes to the system where a company keeps its loans. */
export interface ExportedLoan {
  /** What is decided there later names the loan so. */
  loanId: string;
  loanKey: string;
  /** Its number there, once it was handed over: what comes now is newer. */
  numberThere?: string | undefined;
  /** The whole application as MISMO 3.4. */
  loanFile: string;
}

/** The loan origination system that a company keeps its loans in. When it takes no loan, it fails with what it did instead. */
interface AriveConnection {
  /** Gives the loan's number there. */
  exportLoan(loan: ExportedLoan): Promise<string>;
}

const LONGEST_ANSWER = 60_000;

/** Hands a loan over with whatever else the system asks for, and gives the number that it got there. */
export async function postLoan({ address, key }: PartnerAccess, path: string, loan: object): Promise<string> {
  const response = await fetchWithin(LONGEST_ANSWER, `${address}${path}`, {
    method: "POST",
    headers: { "content-type": "application/json", authorization: `Bearer ${key}` },
    body: JSON.stringify(loan),
  }).catch(() => null);
  if (!response) throw new Error("it can't be reached");
  if (!response.ok) throw new Error(`it answered with status ${response.status}`);
  const { loanId } = (await response.json().catch(() => ({}))) as { loanId?: unknown };
  if (typeof loanId !== "string" || !loanId) throw new Error("it gave the loan no number");
  return loanId;
}

const client = (access: PartnerAccess): AriveConnection => ({
  exportLoan: ({ numberThere: ariveLoanId, ...loan }) =>
    postLoan(access, "", { ...loan, ariveLoanId, reportUrl: `${process.env.CONVEX_SITE_URL}/arive` }),
});

const standIn: AriveConnection = { exportLoan: async (loan) => takeLoanFile(loan, "ARV") };

export const ariveConnection = () =>
  choosePartner({ settings: "ARIVE", client, standIn, missing: "No connection to ARIVE is set up." });

/** Where ARIVE is connected, companies keep their loans there unless they have named another system. */
export const loanSystemOf = ({ los }: Doc<"organizations">): string | undefined =>
  los ?? (process.env.ARIVE_ADDRESS ? "arive" : undefined);
