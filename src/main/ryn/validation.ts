import { ensure } from "../validation/request";

/** The scheme under which the workspace reaches the agent with ordinary fetches. */
export const RYN_SCHEME = "velto-ryn";

export const RYN_REQUEST_HEADERS = [
  "content-type",
  "x-velto-ryn-chat-id",
  "x-velto-ryn-model-id",
  "x-velto-ryn-reasoning",
];

const MAX_URL = 2048;
const MAX_HEADER = 512;
const SESSION_PATH = /^\/ryn\/v1\/session(?:\/[\w-]+(?:\/(?:cancel|clear|compact|reset))?)?$/;
const STREAM_PATH = /^\/ryn\/v1\/session\/[\w-]+(?:\/subagents\/[\w-]+\/[\w-]+)?\/stream$/;

export const STREAM_PARAMETERS: Record<string, (value: string) => boolean> = {
  startIndex: (value) => /^\d+$/.test(value) && Number.isSafeInteger(Number(value)),
  includeTailIndex: (value) => value === "1",
  streamControlVersion: (value) => value === "1",
};

interface RynRequest {
  headers: Headers;
  method: "GET" | "POST";
  preflight: boolean;
  url: URL;
}

interface PageRequest extends Pick<Request, "url" | "method" | "headers"> {
  /** Origin of the page that asks. */
  initiator: string | undefined;
}

interface RynOrigins {
  rendererOrigin: string;
  webOrigin: string;
}

export function validateRynRequest(request: PageRequest, { rendererOrigin, webOrigin }: RynOrigins): RynRequest {
  ensure(request.initiator === rendererOrigin, "This window can't connect to chat.");
  const { pathname, search, searchParams } = parseRynUrl(request.url);
  const isStream = STREAM_PATH.test(pathname);
  ensure(isStream || SESSION_PATH.test(pathname), "This chat endpoint is not available.");
  const method = isStream ? "GET" : "POST";
  const preflight = request.method === "OPTIONS";
  const asked = preflight ? request.headers.get("access-control-request-method") : request.method;
  ensure(asked === method, "Unsupported chat request method.");
  ensure(hasValidParameters(isStream, searchParams), "Invalid chat stream parameters.");
  return { headers: requestHeaders(request, preflight), method, preflight, url: new URL(pathname + search, webOrigin) };
}

function parseRynUrl(text: string): URL {
  const url = text.length <= MAX_URL && URL.canParse(text) ? new URL(text) : undefined;
  const isOurs =
    url?.protocol === `${RYN_SCHEME}:` &&
    url.host === "api" &&
    !url.username &&
    !url.password &&
    !url.href.includes("#");
  ensure(isOurs, "Invalid chat request URL.");
  return url;
}

function hasValidParameters(isStream: boolean, parameters: URLSearchParams): boolean {
  const names = [...parameters.keys()];
  if (new Set(names).size < names.length) return false;
  return [...parameters].every(
    ([name, value]) => isStream && Object.hasOwn(STREAM_PARAMETERS, name) && STREAM_PARAMETERS[name]!(value),
  );
}

function requestHeaders({ headers }: PageRequest, preflight: boolean): Headers {
  const wanted = preflight ? headers.get("access-control-request-headers") : null;
  const names = wanted === null ? [] : wanted.split(",").map((name) => name.trim().toLowerCase());
  ensure(
    names.every((name) => RYN_REQUEST_HEADERS.includes(name)),
    "Unsupported chat request header.",
  );
  const copy = new Headers();
  for (const name of RYN_REQUEST_HEADERS) {
    const value = headers.get(name);
    if (value === null) continue;
    ensure(value.length <= MAX_HEADER, "Invalid chat request header.");
    copy.set(name, value);
  }
  return copy;
}
