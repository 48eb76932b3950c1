/*
 * Decides which auth requests may go out and what a page gets to see of the answers. A request
 * goes through checks of its shape, method, path, block list and resolved URL, in that order, and
 * the first check that fails throws a `DesktopInputError`. An answer that is JSON loses its
 * session tokens in place and is written back as text. The functions share no state, so requests
 * and answers can be handled in any order.
 */
import { hasOnlyKeys, isRecord, parseJson, type PlainRecord } from "./record";
import { ensure, isPathText, isQueryText, splitPath, type ValidRequest } from "./request";

export const AUTH_METHODS = ["GET", "POST", "PUT", "PATCH", "DELETE"];
/**
 * Covers the path together with its query.
 */
export const MAX_AUTH_PATH = 2048;
const MAX_AUTH_BODY = 1_048_576;

/** Only the main process may exchange a sign-in code. */
export const BLOCKED_AUTH_PATHS = ["/api/auth/electron", "/api/auth/one-time-token"];

const BACKEND_TOKEN_PATH = "/api/auth/convex/token";
const SESSION_PATHS = [
  "/api/auth/get-session",
  "/api/auth/list-sessions",
  "/api/auth/multi-session/list-device-sessions",
];

export function validateAuthRequest(input: unknown, webOrigin: string): ValidRequest {
  ensure(isRecord(input) && hasOnlyKeys(input, ["path", "method", "body"]), "Invalid auth request.");
  const { path, body } = input;
  const method = typeof input.method === "string" ? input.method.toUpperCase() : "";
  ensure(AUTH_METHODS.includes(method), "Unsupported auth request method.");
  ensure(typeof path === "string" && path.length >= 1 && path.length <= MAX_AUTH_PATH, "Invalid auth request path.");
  const { pathname, query } = splitPath(path);
  ensure(isAuthPathname(pathname) && isQueryText(query), "Invalid auth request path.");
  // Comes after the pathname check, which has refused escaped letters by then, so the block list
  // can be compared as plain text.
  ensure(!isBlocked(pathname), "This auth endpoint is not available.");
  const url = resolve(path, webOrigin);
  // The URL parser may rewrite what it reads, for example by resolving dot segments. Equal
  // pathnames show that the address which goes out is the one that was checked.
  ensure(url && url.origin === webOrigin && url.pathname === pathname, "Invalid auth request path.");
  if (body !== undefined) {
    ensure(typeof body === "string" && body.length <= MAX_AUTH_BODY, "Invalid auth request body.");
    // An empty string is a body too, so a GET with `body: ""` is refused.
    ensure(method !== "GET", "GET auth requests cannot have a body.");
  }
  return { method, url, body };
}

function isAuthPathname(pathname: string): boolean {
  return (
    /^\/api\/auth\/./.test(pathname) &&
    isPathText(pathname) &&
    !pathname.includes("//") &&
    !/%(2e|2f|5c|00)/i.test(pathname) &&
    !hasNeedlessEscape(pathname) &&
    !pathname.split("/").some((segment) => segment === "." || segment === "..")
  );
}

/** `%65` for "e" names the same endpoint for the service, but a comparison of texts misses it. */
function hasNeedlessEscape(pathname: string): boolean {
  // For `%65` the code is "65", which is 101 or "e", so the escape was needless. `%20` gives a
  // space and passes.
  return [...pathname.matchAll(/%([0-9a-f]{2})/gi)].some(([, code]) =>
    /[A-Za-z0-9\-._~]/.test(String.fromCharCode(Number.parseInt(code!, 16))),
  );
}

function isBlocked(pathname: string): boolean {
  // `/api/auth/ELECTRON/` becomes `/api/auth/electron` and is blocked, as is anything below it.
  // `/api/auth/electrons` passes because no slash follows the blocked name.
  const path = withoutTrailingSlash(pathname.toLowerCase());
  return BLOCKED_AUTH_PATHS.some((blocked) => path === blocked || path.startsWith(`${blocked}/`));
}

const withoutTrailingSlash = (path: string) => path.replace(/\/+$/, "");

function resolve(path: string, origin: string): URL | undefined {
  try {
    return new URL(path, origin);
  } catch {
    return undefined;
  }
}

/**
 * A session token is as good as the cookie, so it is removed from every answer to a page. The short-lived backend token
 * is meant for pages.
 */
export function redactAuthResponseBody(pathname: string, body: string): string {
  if (body === "" || pathname === BACKEND_TOKEN_PATH) return body;
  const value = parseJson(body);
  if (value === undefined) return body;
  const removed = removeTokens(value);
  // Answers from the session paths are written anew even if nothing was removed. Elsewhere an
  // untouched answer keeps its exact text, spaces included.
  return removed || SESSION_PATHS.includes(pathname) ? JSON.stringify(value) : body;
}

/** Changes the value itself; true when something was removed. */
function removeTokens(value: unknown): boolean {
  // `map` visits the whole list, whereas `some` would stop at the first removal and leave later
  // tokens in place.
  if (Array.isArray(value)) return value.map(removeTokens).includes(true);
  if (!isRecord(value)) return false;
  // A token is removed when `userId` or `user` stands beside it, or when it lies in a `session`
  // object. The three steps run before they are combined, since `||` between the calls would skip
  // the rest after the first removal.
  const own = ("userId" in value || "user" in value) && removeToken(value);
  const session = isRecord(value.session) && removeToken(value.session);
  const inner = Object.values(value).map(removeTokens).includes(true);
  return own || session || inner;
}

function removeToken(value: PlainRecord): boolean {
  return "token" in value && delete value.token;
}
