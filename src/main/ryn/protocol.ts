import { Effect, type Scope } from "effect";
import { DesktopInputError } from "../errors";
import type { DesktopResponse } from "../preload/desktop-types";
import { listen, runAsPromise } from "../scope";
import type { Shell } from "../shell/port";
import { isRecord } from "../validation/record";
import { ensure } from "../validation/request";
import { RYN_REQUEST_HEADERS, validateRynRequest } from "./validation";

const MAX_BODY_BYTES = 1_048_576;
const MAX_TOKEN = 16_384;
const RESPONSE_HEADERS = [
  "content-type",
  "retry-after",
  "www-authenticate",
  "x-ryn-session-id",
  "x-ryn-stream-format",
  "x-ryn-stream-tail-index",
  "x-ryn-stream-version",
];

interface RynOptions {
  shell: Pick<Shell, "chat" | "fetch" | "pages">;
  webOrigin: string;
  authRequest: (input: unknown) => Effect.Effect<DesktopResponse, unknown>;
}

/**
 * Ryn is the agent in the workspace's chat. Its screens fetch `velto-ryn:` addresses, a scheme of this program's own:
 * they are answered here with what the web service says to the member's token, which no page ever sees.
 */
export const installRynProtocol = (options: RynOptions): Effect.Effect<void, never, Scope.Scope> =>
  Effect.gen(function* () {
    const { shell, webOrigin, authRequest } = options;
    const rendererOrigin = shell.pages.origin;
    const live = new Set<AbortController>();
    yield* Effect.addFinalizer(() =>
      Effect.sync(() => {
        for (const controller of live) controller.abort();
        live.clear();
      }),
    );

    async function answer(request: Request, initiator: string | undefined): Promise<Response> {
      const { url, method, headers: given } = request;
      const valid = validateRynRequest({ url, method, headers: given, initiator }, { rendererOrigin, webOrigin });
      const headers = corsHeaders(rendererOrigin);
      if (valid.preflight) return new Response(null, { status: 204, headers });
      const controller = new AbortController();
      live.add(controller);
      try {
        const body = await readBody(request);
        const token = readToken(
          await runAsPromise(authRequest({ path: "/api/auth/convex/token", method: "GET" }), controller.signal),
        );
        valid.headers.set("authorization", `Bearer ${token}`);
        const upstream = await shell.fetch(valid.url, {
          method: valid.method,
          headers: Object.fromEntries(valid.headers),
          signal: AbortSignal.any([controller.signal, request.signal]),
          ...(body !== undefined && { body }),
        });
        if (upstream.headers.has("location")) throw new Error("The chat was redirected.");
        ensure(upstream.status < 300 || upstream.status > 399, "Chat redirects are not allowed.");
        for (const name of RESPONSE_HEADERS) {
          const value = upstream.headers.get(name);
          if (value !== null) headers.set(name, value);
        }
        if (!upstream.body) live.delete(controller);
        return new Response(upstream.body && ownedBody(upstream.body, controller, live), {
          status: upstream.status,
          headers,
        });
      } catch (error) {
        controller.abort();
        live.delete(controller);
        throw error;
      }
    }

    yield* listen(() =>
      shell.chat(async (request, initiator) => {
        try {
          return await answer(request, initiator);
        } catch (error) {
          return refusal(error, initiator === rendererOrigin ? corsHeaders(rendererOrigin) : new Headers());
        }
      }),
    );
  });

function corsHeaders(origin: string): Headers {
  return new Headers({
    "access-control-allow-headers": RYN_REQUEST_HEADERS.join(", "),
    "access-control-allow-methods": "GET, POST, OPTIONS",
    "access-control-allow-origin": origin,
    "access-control-expose-headers": RESPONSE_HEADERS.join(", "),
    "cache-control": "no-store",
  });
}

function refusal(error: unknown, headers: Headers): Response {
  const isInput = error instanceof DesktopInputError;
  const message = isInput ? error.message : "Velto couldn't connect to chat. Try again.";
  headers.set("content-type", "application/json");
  return new Response(JSON.stringify({ error: { code: "desktop_chat_unavailable", message } }), {
    status: isInput ? 400 : 502,
    headers,
  });
}

export async function readBody(request: Request): Promise<string | undefined> {
  if (!request.body) return undefined;
  const reader = request.body.getReader();
  try {
    const type = (request.headers.get("content-type") ?? "").split(";")[0]!.trim();
    ensure(type === "application/json", "Chat requests require JSON.");
    const chunks: Uint8Array[] = [];
    let size = 0;
    for (let part = await reader.read(); !part.done; part = await reader.read()) {
      size += part.value.byteLength;
      ensure(size <= MAX_BODY_BYTES, "The chat message is too large.");
      chunks.push(part.value);
    }
    const text = Buffer.concat(chunks).toString("utf8");
    ensure(isRecord(JSON.parse(text)), "Invalid chat request body.");
    return text;
  } finally {
    await reader.cancel().catch(() => {});
    reader.releaseLock();
  }
}

export function readToken({ status, body }: DesktopResponse): string {
  ensure(status === 200, "Sign in to Velto to connect to chat.");
  const value = JSON.parse(body) as unknown;
  const token = isRecord(value) ? value.token : undefined;
  ensure(
    typeof token === "string" && token.trim() !== "" && token.length <= MAX_TOKEN && !/[\r\n]/.test(token),
    "Velto couldn't authenticate chat. Sign in again.",
  );
  return token;
}

/** Passes the answer on as fast as the page reads it; when either side ends, the request is released. */
export function ownedBody(
  body: ReadableStream<Uint8Array>,
  controller: AbortController,
  live: Set<AbortController>,
): ReadableStream<Uint8Array> {
  const reader = body.getReader();
  const release = () => {
    if (live.delete(controller)) reader.releaseLock();
  };
  return new ReadableStream<Uint8Array>(
    {
      async pull(page) {
        try {
          const { done, value } = await reader.read();
          if (!done) return page.enqueue(value);
          release();
          page.close();
        } catch (error) {
          release();
          page.error(error);
        }
      },
      async cancel(reason) {
        controller.abort();
        await reader.cancel(reason).catch(() => {});
        release();
      },
    },
    { highWaterMark: 0 },
  );
}
