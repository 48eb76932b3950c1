import { fetchWithin } from "@velto/utils/fetch-within";
import { RuleError } from "@velto/utils/rule-error";
import { cutText } from "../lib/text";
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
  /** It isn't as it was when it was sent then. */
  isChanged?: boolean | undefined;
  /** Runs before the loan leaves for a system that doesn't know it, or only an older state (`isNewer`). */
  onSend?: ((isNewer: boolean) => Promise<unknown>) | undefined;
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
/** Those whose reason stands in the answer. */
const EXPLAINED = [400, 422];
const LONGEST_REASON = 300;

/** A refusal after which the other system may still have the loan that was sent before. */
export class DoubtRemains extends RuleError {}

const inDoubt = (error: unknown, known = ""): never => {
  throw error instanceof RuleError ? new DoubtRemains(`${known}${error.message}`, { cause: error }) : error;
};

/** No connection came about, so nothing has left. */
const UNREACHED = new Set(["ENOTFOUND", "EAI_AGAIN", "ECONNREFUSED", "EHOSTUNREACH", "ENETUNREACH"]);

function checkReached(error: unknown): never {
  const { code, cause } = error as { code?: string; cause?: { code?: string } };
  if (UNREACHED.has(code ?? cause?.code ?? ""))
    throw new RuleError("nobody answers at its address, so nothing was sent", { cause: error });
  throw error;
}

/**
 * Hands a loan over with the request's other fields, and returns the number that it has there. A `RuleError` says that
 * nothing was taken; after any other failure the outcome is unknown.
 */
export async function postLoan(
  { address, key }: PartnerAccess,
  { isMaybeThere, isChanged, onSend, ...loan }: ExportedLoan,
  more: object,
  send: Send = fetchWithin,
): Promise<string> {
  const headers = { "content-type": "application/json", authorization: `Bearer ${key}` };
  const ask: Send = (...asked) => send(...asked).catch(checkReached);
  const post = async (numberThere = loan.numberThere) => {
    const body = JSON.stringify({ ...loan, numberThere, ...more });
    const response = await ask(LONGEST_ANSWER, address, { method: "POST", headers, body });
    if (isLoginRefused(response)) throw new LoginRefusal("it refused the login");
    const refusal = REFUSALS[response.status];
    const reason = refusal && EXPLAINED.includes(response.status) && (await reasonIn(response));
    if (refusal) throw new RuleError(reason ? `${refusal}: ${reason}` : refusal);
    if (!response.ok) throw new Error(`It answered with status ${response.status}.`);
    return numberIn(response);
  };
  if (isMaybeThere && !loan.numberThere) {
    const known = await ask(LONGEST_ANSWER, `${address}/${loan.loanId}`, { method: "GET", headers }).catch(inDoubt);
    if (known.ok) {
      const numberThere = await numberIn(known);
      if (!isChanged) return numberThere;
      await onSend?.(true);
      return post(numberThere).catch((error) => inDoubt(error, `it has an older state as ${numberThere}, and `));
    }
    // Only this answer says that it has no such loan.
    if (known.status !== 404)
      throw new Error(`It answered with status ${known.status}.`, {
        cause: isLoginRefused(known) && new LoginRefusal("it refused the login"),
      });
  }
  await onSend?.(false);
  return post();
}

/** The sentence of a refusal: the answer's text, or a member of its JSON. */
async function reasonIn(response: Response): Promise<string> {
  const text = (await response.text()).trim();
  const parsed = ((): unknown => {
    try {
      return JSON.parse(text);
    } catch {
      return text.startsWith("<") ? "" : text;
    }
  })();
  const { error, message } = Object(parsed) as { error?: unknown; message?: unknown };
  const reason = [parsed, message, error].find((one) => typeof one === "string") as string | undefined;
  return cutText((reason ?? "").replaceAll(/\s+/g, " "), LONGEST_REASON)[0]!;
}

async function numberIn(response: Response): Promise<string> {
  const { loanId } = (await response.json()) as { loanId?: unknown };
  if (typeof loanId !== "string" || !loanId) throw new Error("It gave the loan no number.");
  return loanId;
}
