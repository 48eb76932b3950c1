import { describeError, expected } from "../errors";
import type { DesktopUser, SignInFailure } from "../preload/desktop-types";
import type { Storage } from "../storage";
import { isRecord, parseJson } from "../validation/record";
import type { ClientAnswer, Send } from "./client";
import { makeHandOff } from "./hand-off";
import { parseSignInOptions } from "./sign-in-options";

interface SignInDeps {
  webUrl: string;
  send: Send;
  storage: Storage;
  /** Settles once the storage can be used. */
  loaded: () => Promise<void>;
  openInBrowser: (url: string) => Promise<void>;
  /** Tells the pages why a sign-in failed. */
  report: (failure: SignInFailure, to: "all pages" | "sign-in page") => void;
}

export interface SignIn {
  begin: (options: unknown) => Promise<void>;
  /** Turns a code from the browser into a session. */
  exchange: (code: string) => Promise<void>;
  getUser: (signal: AbortSignal) => Promise<DesktopUser | null>;
}

export function makeSignIn(deps: SignInDeps): SignIn {
  const { webUrl, send, storage, loaded, openInBrowser, report } = deps;
  const handOff = makeHandOff(storage);
  const endpoint = (path: string) => new URL(`/api/auth/${path}`, webUrl);

  return {
    async begin(input) {
      const options = parseSignInOptions(input, webUrl);
      await loaded();
      await openInBrowser(handOff.begin(webUrl, options).href);
    },

    async exchange(code) {
      await loaded();
      const request = handOff.redeem(code);
      if (!request) {
        const message = "This sign-in link was used already or has expired. Sign in again.";
        // Any page can open such a link, so a member who is signed in isn't bothered with it.
        report({ message }, "sign-in page");
        throw expected(message);
      }
      const url = endpoint("electron/token");
      try {
        requireSuccess(await send({ url, method: "POST", body: JSON.stringify(request) }));
      } catch (error) {
        const failure = error instanceof ServiceError ? error.failure : { message: describeError(error) };
        report({ ...failure, path: url.href }, "all pages");
        throw error;
      }
    },

    async getUser(signal) {
      const answer = await send({ url: endpoint("get-session"), signal });
      if (answer.status === 401) return null;
      requireSuccess(answer);
      const value = parseJson(answer.body);
      return isRecord(value) ? userForPages(value.user) : null;
    },
  };
}

export const userForPages = (value: unknown): DesktopUser | null =>
  isRecord(value) ? (value as unknown as DesktopUser) : null;

class ServiceError extends Error {
  readonly failure: SignInFailure;

  constructor(failure: SignInFailure & { message: string }) {
    super(failure.message);
    this.failure = failure;
  }
}

function requireSuccess({ status, body }: ClientAnswer): void {
  if (status >= 200 && status <= 299) return;
  const value = parseJson(body);
  const { message, code } = isRecord(value) ? value : {};
  throw new ServiceError({
    status,
    message: typeof message === "string" && message ? message : `The service answered with an error (${status}).`,
    ...(typeof code === "string" && { code }),
  });
}
