import { DesktopInputError, expected } from "../errors";
import type { Shell } from "../shell/port";
import type { CookieJar } from "./cookies";

const TIMEOUT_MS = 30_000;
export const TIMED_OUT = "The request timed out. Try again.";

export interface ClientOptions {
  fetch: Shell["fetch"];
  webUrl: string;
  userAgent: () => string;
  cookies: CookieJar;
  /** Settles once the stored cookies can be read. */
  loaded: () => Promise<void>;
  /** Ends every request of the client. */
  signal: AbortSignal;
}

interface ClientRequest {
  url: URL;
  method?: string;
  body?: string | undefined;
  signal?: AbortSignal;
  timeoutMs?: number;
  /** Sends the request with another session than the present one, whose cookies stay unchanged. */
  cookie?: string;
}

export interface ClientAnswer {
  status: number;
  /** Empty for a redirect, which is never followed. */
  body: string;
}

/** Sends a request to the web service as the signed-in member and keeps the cookies of the answer. */
export type Send = (request: ClientRequest) => Promise<ClientAnswer>;

export function makeClient({ fetch, webUrl, userAgent, cookies, loaded, signal }: ClientOptions): Send {
  // The first request of a process has to load the network code: this one does it early, while the windows open.
  void globalThis.fetch("data:,").catch(() => {});
  return async ({ url, method = "GET", body, signal: own, timeoutMs = TIMEOUT_MS, cookie: other }) => {
    await loaded();
    const timeout = AbortSignal.timeout(timeoutMs);
    const era = cookies.era();
    const cookie = other ?? cookies.header();
    const headers = {
      accept: "application/json",
      // Without it the service refuses every change that comes with a cookie.
      origin: webUrl,
      "user-agent": userAgent(),
      ...(cookie && { cookie }),
      ...(body !== undefined && { "content-type": "application/json" }),
    };
    try {
      const signals = [signal, timeout, ...(own ? [own] : [])];
      const response = await fetch(url, {
        method,
        headers,
        signal: AbortSignal.any(signals),
        ...(body !== undefined && { body }),
      });
      if (other === undefined && cookies.era() === era) cookies.keep(response.headers.getSetCookie());
      return { status: response.status, body: isRedirect(response.status) ? "" : await response.text() };
    } catch (error) {
      if (timeout.aborted) throw new DesktopInputError(TIMED_OUT);
      throw expected("Velto can't be reached. Check your connection and try again.", error);
    }
  };
}

export const isRedirect = (status: number) => status >= 300 && status <= 399;
