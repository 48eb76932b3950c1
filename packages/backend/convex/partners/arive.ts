import { fetchWithin } from "@velto/utils/fetch-within";
import { RuleError } from "@velto/utils/rule-error";
import type { PartnerAccess } from "./choosePartner";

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

interface Posted {
  method: "POST";
  headers: Record<string, string>;
  body: string;
}

const LONGEST_ANSWER = 60_000;

/** What loan officers can do something about. */
const REFUSALS: Record<number, string | undefined> = {
  400: "it refused the loan",
  401: "it refused the login",
  403: "it refused the login",
  422: "it refused the loan",
  429: "it is busy",
};

/** Hands a loan over with whatever else the system asks for, and gives the number that it got there. */
export async function postLoan(
  { address, key }: PartnerAccess,
  path: string,
  loan: object,
  send: (milliseconds: number, address: string, posted: Posted) => Promise<Response> = fetchWithin,
): Promise<string> {
  const response = await send(LONGEST_ANSWER, `${address}${path}`, {
    method: "POST",
    headers: { "content-type": "application/json", authorization: `Bearer ${key}` },
    body: JSON.stringify(loan),
  }).catch((error: unknown) => {
    if (error instanceof RuleError) throw error;
    return null;
  });
  if (!response) throw new Error("it can't be reached");
  if (!response.ok) throw new Error(REFUSALS[response.status] ?? `it answered with status ${response.status}`);
  const { loanId } = (await response.json().catch(() => ({}))) as { loanId?: unknown };
  if (typeof loanId !== "string" || !loanId) throw new Error("it gave the loan no number");
  return loanId;
}
