import { desktop } from "./desktop";

/** `fetch` for the web service's API: the main process sends the request with the member's session. */
export async function desktopFetch(input: RequestInfo | URL, options: RequestInit = {}): Promise<Response> {
  const address = typeof input === "string" ? input : input instanceof URL ? input.href : undefined;
  if (address === undefined || !address.startsWith("/api/")) return fetch(input, options);
  const { signal, body, method = "GET" } = options;
  if (signal?.aborted) throw abortError(signal);
  if (body !== undefined && body !== null && typeof body !== "string")
    throw new TypeError("Desktop API requests only support JSON string bodies.");

  const request = desktop.apiRequest({ method, path: address, body: body ?? undefined }).catch((error: unknown) => {
    throw new TypeError(error instanceof Error ? error.message : "Failed to fetch", { cause: error });
  });
  return bridgeResponse(await (signal ? untilAborted(request, signal) : request));
}

/** An answer of the bridge as the web platform's response; some statuses may carry no body. */
export function bridgeResponse({ status, body }: { status: number; body: string }): Response {
  const hasBody = body !== "" && ![204, 205, 304].includes(status);
  return new Response(hasBody ? body : null, {
    status,
    headers: hasBody ? { "content-type": "application/json" } : undefined,
  });
}

async function untilAborted<Result>(request: Promise<Result>, signal: AbortSignal): Promise<Result> {
  let stop = () => {};
  const aborted = new Promise<never>((_, reject) => {
    const abort = () => reject(abortError(signal));
    signal.addEventListener("abort", abort, { once: true });
    stop = () => signal.removeEventListener("abort", abort);
  });
  try {
    const result = await Promise.race([request, aborted]);
    if (signal.aborted) throw abortError(signal);
    return result;
  } finally {
    stop();
  }
}

const abortError = (signal: AbortSignal): unknown =>
  signal.reason ?? new DOMException("The operation was aborted.", "AbortError");
