import { fetchWithin } from "@velto/utils/fetch-within";
import { RuleError } from "@velto/utils/rule-error";
import { fail } from "../lib/errors";
import type { PartnerAccess } from "./choosePartner";

const REFUSED = "The credentials were refused.";

/** Long enough for a slow partner, short enough for a member who waits in a dialog. */
const LONGEST_ANSWER = 30_000;

/** The login was refused, whatever the request was. */
export class LoginRefusal extends RuleError {}

export const isLoginRefused = ({ status }: Response): boolean => status === 401 || status === 403;

/**
 * Posts a request with a member's login to a partner. No failure repeats any of it. Null when what is looked up isn't
 * there.
 */
export async function askWithLogin(
  { address, key }: PartnerAccess,
  path: string,
  body: object,
  { isLookup = false } = {},
): Promise<unknown> {
  const response = await fetchWithin(LONGEST_ANSWER, `${address}${path}`, {
    method: "POST",
    headers: { "content-type": "application/json", authorization: `Bearer ${key}` },
    body: JSON.stringify(body),
  }).catch(() => null);
  if (response && isLoginRefused(response)) throw new LoginRefusal(REFUSED);
  if (response?.status === 400 || response?.status === 422) fail(REFUSED);
  if (isLookup && response?.status === 404) return null;
  if (!response?.ok) fail("The service can't be reached.");
  return response.json().catch(() => null);
}

/** Accepts every login except those with "refuse" in one of their parts. */
export function playLogin(login: object): void {
  if (Object.values(login).some((part) => typeof part === "string" && /refuse/i.test(part)))
    throw new LoginRefusal(REFUSED);
}
