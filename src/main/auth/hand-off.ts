import { createHash, randomBytes } from "node:crypto";
import { DESKTOP_AUTH } from "../channels";
import type { SignInOptions } from "../preload/desktop-types";
import type { Storage } from "../storage";
import { isRecord, parseJson } from "../validation/record";

export const DESKTOP_SIGN_IN_PATH = "/desktop/sign-in";

const ITEM = `${DESKTOP_AUTH.storagePrefix}_sign-ins`;
const LIFETIME_MS = 15 * 60_000;
const MAX_PENDING = 5;
const CALLBACK = new RegExp(`^${DESKTOP_AUTH.scheme.replaceAll(".", "\\.")}:/{1,2}auth/callback/?#token=([^&]+)$`, "i");

interface Pending {
  state: string;
  verifier: string;
  expires: number;
}

export interface HandOff {
  /** Address of the sign-in page for a new hand-off. */
  begin: (webUrl: string, options: SignInOptions) => URL;
  /** The token to exchange for a session, or undefined when the code belongs to no sign-in that this program began. */
  redeem(code: string): { token: string; state: string; code_verifier: string } | undefined;
}

/**
 * Any web page can open the program's links, so a link counts only with the state of a sign-in that was begun here,
 * once and for a short time. That state survives a restart, because the link may be what starts the program.
 */
export function makeHandOff(storage: Storage): HandOff {
  const pending = (): Pending[] => {
    const stored = storage.getItem(ITEM);
    return Array.isArray(stored) ? (stored as Pending[]).filter(({ expires }) => expires > Date.now()) : [];
  };
  return {
    begin(webUrl, options) {
      const verifier = randomBytes(32).toString("base64url");
      const state = randomBytes(32).toString("base64url");
      const entry = { state, verifier, expires: Date.now() + LIFETIME_MS };
      storage.setItem(ITEM, [...pending(), entry].slice(-MAX_PENDING));
      const url = new URL(DESKTOP_SIGN_IN_PATH, webUrl);
      url.search = new URLSearchParams({
        client_id: DESKTOP_AUTH.clientID,
        code_challenge: createHash("sha256").update(verifier).digest("base64url"),
        state,
        ...Object.fromEntries(Object.entries(options).map(([key, value]) => [key, String(value)])),
      }).toString();
      return url;
    },
    redeem(code) {
      const content = decodeCode(code);
      const match = pending().find(({ state }) => state === content?.state);
      if (!content || !match) return undefined;
      storage.setItem(
        ITEM,
        pending().filter(({ state }) => state !== match.state),
      );
      return { token: content.identifier, state: match.state, code_verifier: match.verifier };
    },
  };
}

/** The code in a link that the browser opened, or undefined when it is no sign-in link. */
export function codeOfLink(link: string): string | undefined {
  const text = CALLBACK.exec(link)?.[1];
  if (text === undefined) return undefined;
  try {
    return decodeURIComponent(text);
  } catch {
    return undefined;
  }
}

function decodeCode(code: string): { identifier: string; state: string } | undefined {
  const value = parseJson(Buffer.from(code, "base64url").toString("utf8"));
  if (!isRecord(value)) return undefined;
  const { identifier, state } = value;
  return typeof identifier === "string" && typeof state === "string" ? { identifier, state } : undefined;
}
