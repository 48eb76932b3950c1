import { Effect, Semaphore } from "effect";
import { DESKTOP_AUTH } from "../channels";
import { native } from "../scope";
import type { Storage } from "../storage";
import { isRecord, parseJson } from "../validation/record";
import type { Send } from "./client";

export const SIGN_OUT_PATH = "/api/auth/sign-out";

const ITEM = `${DESKTOP_AUTH.storagePrefix}_left-sessions`;
const RETRY_SECONDS = 60;

interface LeftSessions {
  add: (cookie: string) => void;
  /** Ends the sessions at the web service; completes when none is left. Never fails. */
  end: Effect.Effect<void>;
}

/**
 * Sessions that the member has signed out of. The member is signed out here at once, even if the web service can't be
 * reached; the cookies are kept until the service has ended these sessions too.
 */
export function makeLeftSessions(storage: Storage, send: Send, webUrl: string): LeftSessions {
  const url = new URL(SIGN_OUT_PATH, webUrl);
  const lock = Semaphore.makeUnsafe(1);
  const read = (): string[] => {
    const stored = storage.getItem(ITEM);
    return Array.isArray(stored) ? (stored as string[]) : [];
  };
  const write = (cookies: string[]) => storage.setItem(ITEM, cookies.length > 0 ? cookies : null);

  const endOne = (cookie: string) =>
    native(async (signal) => {
      const { status, body } = await send({ url, method: "POST", body: "{}", cookie, signal });
      // A refusal by the service also means that the session is over; a page from a hotel's network doesn't.
      if (status < 500 && status !== 429 && isRecord(parseJson(body)))
        write(read().filter((other) => other !== cookie));
    });
  const endAll: Effect.Effect<void> = Effect.gen(function* () {
    for (const cookie of read()) yield* Effect.ignore(endOne(cookie));
    if (read().length === 0) return;
    yield* Effect.sleep(RETRY_SECONDS * 1000);
    yield* endAll;
  });
  return { add: (cookie) => write([...read(), cookie]), end: lock.withPermit(endAll) };
}
