import { fetchWithin } from "@velto/utils/fetch-within";
import { RuleError } from "@velto/utils/rule-error";
import type { PartnerAccess } from "./choosePartner";
import { isLoginRefused, LoginRefusal } from "./logins";

/** A loan as it goes to the system where a company keeps its loans. */
export interface ExportedLoan {
  /** The lender's later decisions name the loan by this id, and so do questions whether it is there. */
  loanId: string;
  loanKey: string;
  /** Its number there, if it was handed over before: the new version replaces that one. */
  numberThere?: string | undefined;
  /** It was sent before without an answer, so it may be there already. */
  isMaybeThere?: boolean | undefined;
  /** The whole application as MISMO 3.4. */
  loanFile: string;
}

interface Asked {
  method: "GET" | "POST";
  headers: Record<string, string>;
  body?: string;
}
type Send = (milliseconds: number, address: string, asked: Asked) => Promise<Response>;

const LONGEST_ANSWER = 60_000;

/** The refusals that a loan officer can do something about. */
const REFUSALS: Record<number, string | undefined> = {
  400: "it refused the loan",
  404: "it wasn't found at its address",
  422: "it refused the loan",
  429: "it is busy",
};

/**
 * Hands a loan over with the request's other fields, and returns the number that it has there. A `RuleError` says that
 * nothing was taken; after any other failure the outcome is unknown.
 */
export async function postLoan(
  { address, key }: PartnerAccess,
  { isMaybeThere, ...loan }: ExportedLoan,
  more: object,
  send: Send = fetchWithin,
): Promise<string> {
  const headers = { "content-type": "application/json", authorization: `Bearer ${key}` };
  if (isMaybeThere && !loan.numberThere) {
    const known = await send(LONGEST_ANSWER, `${address}/${loan.loanId}`, { method: "GET", headers });
    if (known.ok) return numberIn(known);
    // Only this answer says that it has no such loan.
    if (known.status !== 404)
      throw new Error(`It answered with status ${known.status}.`, {
        cause: isLoginRefused(known) && new LoginRefusal("it refused the login"),
      });
  }
  const body = JSON.stringify({ ...loan, ...more });
  const response = await send(LONGEST_ANSWER, address, { method: "POST", headers, body });
  if (isLoginRefused(response)) throw new LoginRefusal("it refused the login");
  const refusal = REFUSALS[response.status];
  if (refusal) throw new RuleError(refusal);
  if (!response.ok) throw new Error(`It answered with status ${response.status}.`);
  return numberIn(response);
}

async function numberIn(response: Response): Promise<string> {
  const { loanId } = (await response.json()) as { loanId?: unknown };
  if (typeof loanId !== "string" || !loanId) throw new Error("It gave the loan no number.");
  return loanId;
}
