import { DESKTOP_AUTH } from "../channels";
import type { Storage } from "../storage";
import { isRecord, parseJson } from "../validation/record";
import { SESSION_PATH } from "./session";

const ITEM = `${DESKTOP_AUTH.storagePrefix}_answers`;
const TOKEN_PATH = "/api/auth/convex/token";

export interface LastAnswers {
  /** Keeps an answer about the session or the backend's token; others are ignored. */
  keep: (path: string, body: string) => void;
  /** The last answer, marked as such, while the token still opens the backend. */
  read: (path: string) => string | undefined;
  clear: () => void;
}

/**
 * What the web service last said about the session and the backend's token, in the encrypted store. With it a window that
 * opens while the service is away can work, as those do that were open before.
 */
export function makeLastAnswers(storage: Storage): LastAnswers {
  const stored = () => {
    const answers = storage.getItem(ITEM);
    return isRecord(answers) ? (answers as Record<string, string>) : {};
  };
  return {
    keep(path, body) {
      if (path === SESSION_PATH || path === TOKEN_PATH) storage.setItem(ITEM, { ...stored(), [path]: body });
    },
    read(path) {
      const { [TOKEN_PATH]: token = "", [path]: body = "" } = stored();
      const answer = parseJson(body);
      return isRecord(answer) && endOf(token) > Date.now() ? JSON.stringify({ ...answer, isLast: true }) : undefined;
    },
    clear: () => storage.setItem(ITEM, null),
  };
}

/** When the token in this answer ends. */
function endOf(answer: string): number {
  const { token } = (parseJson(answer) ?? {}) as { token?: string };
  const claims = parseJson(Buffer.from(token?.split(".")[1] ?? "", "base64url").toString());
  return isRecord(claims) && typeof claims.exp === "number" ? claims.exp * 1000 : 0;
}
