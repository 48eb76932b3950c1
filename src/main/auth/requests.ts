import { NO_TELEPHONE } from "@velto/definitions/phone-numbers";
import { API_GENERATE_IMPORT_MAPPING } from "@velto/definitions/web-endpoints";
import { DesktopInputError } from "../errors";
import type { DesktopResponse, VoiceToken } from "../preload/desktop-types";
import { validateApiRequest } from "../validation/api-request";
import { redactAuthResponseBody, validateAuthRequest } from "../validation/auth-request";
import type { Shell } from "../shell/port";
import { parseJson } from "../validation/record";
import type { ValidRequest } from "../validation/request";
import { parseVoiceTokenInput, parseVoiceTokenResponse } from "../validation/voice-token";
import { isRedirect, type Send, TIMED_OUT } from "./client";
import type { LastAnswers } from "./last-answers";
import { SIGN_OUT_PATH } from "./left-sessions";
import { SESSION_PATH } from "./session";

const MAX_AUTH_RESPONSE_CHARS = 5_242_880;
const MAX_API_RESPONSE_BYTES = 1_048_576;
const API_TIMEOUT_MS = 90_000;
const VOICE_TIMEOUT_MS = 30_000;
/** Where the last answer will do, a service that hangs shouldn't keep a window from opening. */
const SHORT_TIMEOUT_MS = 5000;
const TOO_LARGE = "The API response was too large.";

export interface RequestOptions {
  fetch: Shell["fetch"];
  webUrl: string;
  userAgent: () => string;
  send: Send;
  /** The cookie header once the stored session can be read; empty when nobody is signed in. */
  cookie: () => Promise<string>;
  /** Refreshes the session in the background. */
  refresh: () => void;
  /** Called when a change got no answer: the session will show whether it was made. */
  unanswered: () => void;
  signOut: () => Promise<void>;
  lastAnswers: LastAnswers;
}

export interface Requests {
  authRequest: (input: unknown, signal?: AbortSignal) => Promise<DesktopResponse>;
  apiRequest: (input: unknown, signal?: AbortSignal) => Promise<DesktopResponse>;
  voiceToken: (input: unknown, signal?: AbortSignal) => Promise<VoiceToken>;
}

/**
 * The requests that pages may make to the web service. Pages name path, method and body; the credentials are added
 * here.
 */
export function makeRequests({
  fetch,
  webUrl,
  userAgent,
  send,
  cookie,
  refresh,
  unanswered,
  signOut,
  lastAnswers,
}: RequestOptions): Requests {
  return {
    async authRequest(input, signal) {
      const request = validateAuthRequest(input, webUrl);
      if (request.method === "POST" && request.url.pathname === SIGN_OUT_PATH) {
        await signOut();
        return { status: 200, body: JSON.stringify({ success: true }) };
      }
      const { pathname } = request.url;
      const last = request.method === "GET" ? lastAnswers.read(pathname) : undefined;
      const asked = { ...request, ...(signal && { signal }), ...(last && { timeoutMs: SHORT_TIMEOUT_MS }) };
      const { status, body } = await send(asked).catch((error: unknown) => {
        if (request.method !== "GET") unanswered();
        if (last) return { status: 503, body: "" };
        throw error;
      });
      // A proxy answers in place of a service that is away.
      if (last && status >= 500) return { status: 200, body: last };
      if (isRedirect(status)) throw new DesktopInputError("Auth redirects are not allowed.");
      if (body.length > MAX_AUTH_RESPONSE_CHARS) throw new DesktopInputError("The auth response was too large.");
      // A session that was ended elsewhere shows when requests are refused, or when the page reads an empty session.
      const hasEnded = status === 401 || (pathname === SESSION_PATH && parseJson(body) === null);
      if (hasEnded || (request.method !== "GET" && status < 400)) refresh();
      const answer = { status, body: redactAuthResponseBody(pathname, body) };
      if (hasEnded) lastAnswers.clear();
      // An answer may come after the member has signed out.
      else if (request.method === "GET" && status === 200 && (await cookie()) !== "")
        lastAnswers.keep(pathname, answer.body);
      return answer;
    },

    async apiRequest(input, signal) {
      const request = validateApiRequest(input, webUrl);
      const header = await cookie();
      if (header === "") return { status: 401, body: JSON.stringify({ error: "Unauthorized" }) };
      const answer = await sendApiRequest(request, {
        fetch,
        cookie: header,
        userAgent: userAgent(),
        ...(signal && { signal }),
      });
      if (answer.status === 401) refresh();
      return answer;
    },

    async voiceToken(input, signal) {
      const { preflight, refresh: renew } = parseVoiceTokenInput(input);
      const header = await cookie();
      if (header === "") throw new Error("Sign in to Velto to use voice.");
      const url = new URL("/api/voice/token", webUrl);
      if (preflight) url.searchParams.append("preflight", "true");
      if (renew) url.searchParams.append("refresh", "true");
      const timeout = AbortSignal.timeout(VOICE_TIMEOUT_MS);
      const { status, body } = await fetch(url, {
        method: "POST",
        headers: { accept: "application/json", cookie: header, "user-agent": userAgent() },
        signal: signal ? AbortSignal.any([signal, timeout]) : timeout,
      })
        .then(async (response) => ({ status: response.status, body: await response.text() }))
        .catch((error: unknown) => {
          // The time-out needs a reference of its own: held by the combined signal alone, it could be collected before
          // it fires.
          const cause: unknown = timeout.aborted ? timeout.reason : error;
          throw new Error("Unable to connect to voice. Check your connection and try again.", { cause });
        });
      if (status === 401) {
        refresh();
        throw new Error("Your Velto session expired. Sign in again to use voice.");
      }
      if (status === 501) throw new DesktopInputError(NO_TELEPHONE);
      const answer = parseJson(body);
      if (status < 200 || status > 299 || answer === undefined)
        throw new Error("Velto couldn't get a voice token. Try again.");
      return parseVoiceTokenResponse(answer);
    },
  };
}

interface ApiOptions {
  fetch: Shell["fetch"];
  cookie: string;
  userAgent: string;
  signal?: AbortSignal;
  maxBytes?: number;
  timeoutMs?: number;
}

export async function sendApiRequest(
  { url, method, body }: ValidRequest,
  options: ApiOptions,
): Promise<DesktopResponse> {
  const { fetch, cookie, userAgent, signal, maxBytes = MAX_API_RESPONSE_BYTES, timeoutMs = API_TIMEOUT_MS } = options;
  const timeout = AbortSignal.timeout(timeoutMs);
  try {
    const response = await fetch(url, {
      method,
      headers: {
        accept: "application/json",
        cookie,
        origin: url.origin,
        "user-agent": userAgent,
        ...(body !== undefined && { "content-type": "application/json" }),
      },
      signal: signal ? AbortSignal.any([signal, timeout]) : timeout,
      ...(body !== undefined && { body }),
    });
    const { status } = response;
    if (isRedirect(status)) {
      await response.body?.cancel();
      throw new DesktopInputError("API redirects are not allowed.");
    }
    if (status < 200 || status > 599) throw new DesktopInputError("The API response was invalid.");
    const text = await readBoundedText(response, maxBytes);
    return { status, body: isReadable(url, response) ? text : "" };
  } catch (error) {
    throw timeout.aborted ? new DesktopInputError(TIMED_OUT) : error;
  }
}

/** Pages expect JSON; an error page in HTML must not reach them as an answer. */
function isReadable(url: URL, response: Response): boolean {
  const type = (response.headers.get("content-type") ?? "").split(";")[0]!.trim().toLowerCase();
  if (type === "application/json" || type.endsWith("+json")) return true;
  return type === "text/plain" && url.pathname === API_GENERATE_IMPORT_MAPPING;
}

export async function readBoundedText(response: Response, maxBytes: number): Promise<string> {
  if (Number(response.headers.get("content-length")) > maxBytes) {
    await response.body?.cancel();
    throw new DesktopInputError(TOO_LARGE);
  }
  if (!response.body) return "";
  const chunks: Uint8Array[] = [];
  let size = 0;
  // Leaving the loop early cancels the body.
  for await (const chunk of response.body as unknown as AsyncIterable<Uint8Array>) {
    size += chunk.byteLength;
    if (size > maxBytes) throw new DesktopInputError(TOO_LARGE);
    chunks.push(chunk);
  }
  return new TextDecoder("utf-8", { ignoreBOM: true }).decode(Buffer.concat(chunks));
}
