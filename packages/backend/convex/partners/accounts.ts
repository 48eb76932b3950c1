import { bytesToHex, utf8ToBytes } from "@noble/ciphers/utils.js";
import { hmac } from "@noble/hashes/hmac.js";
import { sha256 } from "@noble/hashes/sha2.js";
import { fail } from "../lib/errors";
import { fileSignature, sameSignature } from "../lib/files/seal";
import { choosePartner, type PartnerAccess } from "./choosePartner";

export interface SignIn {
  /** Of the member's account here; reports name it. */
  accountId: string;
  provider: "GOOGLE" | "OUTLOOK";
  /** Where the browser goes afterwards. */
  returnUrl: string;
}

/** The gateway that holds members' mail and calendar accounts at other companies. */
interface AccountGateway {
  /** The page on which the member signs in. What becomes of it is reported to `/accounts`. */
  begin(signIn: SignIn): Promise<string>;
  end(accountId: string): Promise<void>;
}

const LONGEST_ANSWER = 30_000;

function client({ address, key }: PartnerAccess): AccountGateway {
  const ask = async (path: string, method: "POST" | "DELETE", body?: object): Promise<Response> => {
    const response = await fetch(`${address}${path}`, {
      method,
      headers: { "content-type": "application/json", authorization: `Bearer ${key}` },
      body: body && JSON.stringify(body),
      signal: AbortSignal.timeout(LONGEST_ANSWER),
    }).catch(() => null);
    return response ?? fail("The account service can't be reached.");
  };
  return {
    async begin(signIn) {
      const reportUrl = `${process.env.CONVEX_SITE_URL}/accounts`;
      const response = await ask("/sign-ins", "POST", { ...signIn, reportUrl });
      const { url } = (response.ok ? await response.json() : {}) as { url?: unknown };
      return typeof url === "string" && URL.canParse(url) ? url : fail("The account service didn't answer.");
    },
    async end(accountId) {
      const response = await ask(`/accounts/${encodeURIComponent(accountId)}`, "DELETE");
      // One that is gone there already may go here, too.
      if (!response.ok && response.status !== 404) fail("The account service didn't answer.");
    },
  };
}

/** Reports are signed with the key that only the gateway and we know. */
export function isFromGateway(body: string, signature: string): boolean {
  const { UNIPILE_KEY: key } = process.env;
  return Boolean(key) && sameSignature(signature, bytesToHex(hmac(sha256, utf8ToBytes(key!), utf8ToBytes(body))));
}

/** Nobody else can make an address that answers for a member. */
export const signInSignature = (accountId: string, returnUrl: string) => fileSignature("account", accountId, returnUrl);

const standIn: AccountGateway = {
  async begin({ accountId, provider, returnUrl }) {
    const words = { accountId, provider, returnUrl, signature: signInSignature(accountId, returnUrl) };
    return `${process.env.CONVEX_SITE_URL}/accounts/sign-in?${new URLSearchParams(words)}`;
  },
  async end() {},
};

export const accountGateway = () =>
  choosePartner({ settings: "UNIPILE", client, standIn, missing: "Accounts can't be connected here yet." });
