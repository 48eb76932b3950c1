/*
 * Tests the validators of the main process, along with the checks for voice packets and shell
 * envelopes. Most tests are tables of input and expected outcome: `compare` runs a whole table
 * through `outcome`, which turns a refusal into its message, so accepted and refused inputs sit
 * side by side. The last test feeds generated input to the same functions and checks properties of
 * what gets through instead of exact results.
 */
import { dice } from "@velto/utils/testing/dice";
import { expect, test } from "vitest";
import { DesktopInputError } from "../errors";
import { readEnvelope } from "../shell/chromium/envelope";
import { isVoicePacket, VOICE_BRIDGE } from "../calls/voice-packets";
import { validateApiRequest } from "./api-request";
import { redactAuthResponseBody, validateAuthRequest } from "./auth-request";
import { parseNotificationBadgeCount } from "./badge-count";
import { parsePublicOrigin, resolveExternalUrl } from "./links";
import { parseVoiceTokenInput, parseVoiceTokenResponse } from "./voice-token";

/**
 * Has no trailing slash, because `validateAuthRequest` compares it with `url.origin`, which has
 * none either.
 */
const WEB = "https://velto.test";

/** What came out and what should have, for one comparison of a whole table. */
const compare = <Input>(run: (input: Input) => unknown, cases: readonly (readonly [Input, unknown])[]) => ({
  results: cases.map(([input]) => outcome(() => run(input))),
  wanted: cases.map(([, result]) => result),
});

/** The result, or the message of the refusal. */
function outcome(run: () => unknown): unknown {
  try {
    return run();
  } catch (error) {
    // Only a `DesktopInputError` counts as a refusal. Anything else, such as a `TypeError` from a
    // careless property access, is thrown on and fails the test.
    if (!(error instanceof DesktopInputError)) throw error;
    return error.message;
  }
}

const BAD_PATH = "Invalid auth request path.";
const BLOCKED = "This auth endpoint is not available.";
/**
 * Leaving out `method` gives GET, so a row that is about the path needs to name only the path.
 * `rest` adds a body or a key that isn't allowed.
 */
const auth = (path: unknown, method: unknown = "GET", rest = {}) => ({ path, method, ...rest });

// The size rows sit just past their limits: `/api/auth/` has 10 characters, so 2039 more make 2049
// against 2048, and the body is one character over 1,048,576. A row must be valid up to the check
// it aims at, because the first failing check decides the message.
test("refuses auth requests", () => {
  const { results, wanted } = compare<unknown>(
    (input) => validateAuthRequest(input, WEB),
    [
      [null, "Invalid auth request."],
      [new Map(), "Invalid auth request."],
      [auth("/api/auth/get-session", "GET", { headers: {} }), "Invalid auth request."],
      [auth("/api/auth/get-session", "HEAD"), "Unsupported auth request method."],
      [auth("/api/auth/get-session", 1), "Unsupported auth request method."],
      [auth(""), BAD_PATH],
      [auth(`/api/auth/${"a".repeat(2039)}`), BAD_PATH],
      [auth("/api/other"), BAD_PATH],
      [auth("https://evil.test/api/auth/x"), BAD_PATH],
      [auth("/api/auth//x"), BAD_PATH],
      [auth("/api/auth/../x"), BAD_PATH],
      [auth("/api/auth/a%2Fb"), BAD_PATH],
      [auth("/api/auth/a%5cb"), BAD_PATH],
      [auth("/api/auth/a%00"), BAD_PATH],
      [auth("/api/auth/a b"), BAD_PATH],
      [auth("/api/auth/x?a=<"), BAD_PATH],
      [auth("/api/auth/%65lectron/token"), BAD_PATH],
      [auth("/api/auth/electron/token", "POST"), BLOCKED],
      [auth("/api/auth/ELECTRON/token", "POST"), BLOCKED],
      [auth("/api/auth/electron/"), BLOCKED],
      [auth("/api/auth/one-time-token/verify"), BLOCKED],
      [auth("/api/auth/x", "POST", { body: 1 }), "Invalid auth request body."],
      [auth("/api/auth/x", "POST", { body: "a".repeat(1_048_577) }), "Invalid auth request body."],
      [auth("/api/auth/x", "GET", { body: "" }), "GET auth requests cannot have a body."],
    ],
  );
  // Compares the whole table at once, so a failure shows all rows that differ and not just the
  // first.
  expect(results).toEqual(wanted);
});

test("passes auth requests on with the upper-case method", () => {
  // `electrons` only begins like a blocked name and must pass. The query starts at the first
  // question mark, so the second one and the slash belong to its text.
  const request = validateAuthRequest(auth("/api/auth/electrons?a=/b?c", "post", { body: "{}" }), WEB);
  expect([request.method, request.url.href, request.body]).toEqual(["POST", `${WEB}/api/auth/electrons?a=/b?c`, "{}"]);
});

// The rows cover a nested session, a list, a token beside `user`, an answer without tokens, the
// backend token and text that isn't JSON. In the list, `{"token":"kept"}` keeps its token because
// neither `userId` nor `user` stands beside it, and the space after the comma goes because the
// text is written anew. The organization list keeps its spaces, since nothing was removed there.
test.each([
  ["get-session", '{"user":{"id":"u"},"session":{"id":"s","token":"t"}}', '{"user":{"id":"u"},"session":{"id":"s"}}'],
  ["list-sessions", '[{"userId":"u","token":"t"}, {"token":"kept"}]', '[{"userId":"u"},{"token":"kept"}]'],
  ["change-password", '{"token":"t","user":{"id":"u"}}', '{"user":{"id":"u"}}'],
  ["organization/list", '[ {"id":"o"} ]', '[ {"id":"o"} ]'],
  ["convex/token", '{"token":"t"}', '{"token":"t"}'],
  ["get-session", "<html>", "<html>"],
])("takes session tokens out of %s", (path, body, redacted) => {
  expect(redactAuthResponseBody(`/api/auth/${path}`, body)).toBe(redacted);
});

const SETTINGS = "/api/desktop/settings";
const MAPPING = "/api/import/generate-mapping";
/**
 * A string is passed on as it is, which lets a row send broken JSON such as `{`. Other values are
 * turned into JSON first.
 */
const post = (path: string, body?: unknown) => ({
  path,
  method: "POST",
  body: typeof body === "string" ? body : JSON.stringify(body),
});
const condition = (query: string) => ({ path: `/api/parse-loan-condition${query}`, method: "GET" });

// The query rows expect exactly one non-empty `text`, refused here at 2001 characters. A body of
// `[]` is valid JSON and still refused, and so is a settings path that ends in a bare question
// mark.
test("refuses API requests", () => {
  const { results, wanted } = compare<unknown>(
    (input) => validateApiRequest(input, WEB),
    [
      [[], "Invalid API request."],
      [{ path: "", method: "GET" }, "Invalid API request path."],
      [{ path: MAPPING, method: null }, "Unsupported API request method."],
      [condition("?text=ä"), "Invalid API request path."],
      [{ ...condition("?text=a"), method: "POST" }, "Unsupported API request method."],
      [{ ...condition("?text=a"), body: "" }, "GET API requests cannot have a body."],
      [condition(""), "Invalid API request query."],
      [condition("?text="), "Invalid API request query."],
      [condition("?text=a&text=b"), "Invalid API request query."],
      [condition(`?text=${"a".repeat(2001)}`), "Invalid API request query."],
      [{ path: `${SETTINGS}?`, method: "GET" }, "Invalid settings request."],
      [{ path: MAPPING, method: "DELETE" }, "Unsupported API request method."],
      [post(`${MAPPING}?a=1`, {}), "Invalid API request query."],
      [post(MAPPING, []), "Invalid API request body."],
      [post(MAPPING, "{"), "Invalid API request body."],
      [post(SETTINGS, { operation: "dropTables", args: [] }), "Invalid settings request."],
      [post(SETTINGS, { operation: "ingestTestLead", args: {} }), "Invalid settings request."],
      [post("/api/admin", {}), "This API endpoint is not available."],
    ],
  );
  expect(results).toEqual(wanted);
});

test("rebuilds the condition query from its text alone", () => {
  // The text decodes to `two words&x=1`. Encoded again, its ampersand and equals sign stay
  // escaped, so `x` can't turn into a parameter of its own.
  expect(validateApiRequest(condition("?text=two%20words%26x=1"), WEB).url.href).toBe(
    `${WEB}/api/parse-loan-condition?text=two+words%26x%3D1`,
  );
});

// `mailto:a@b` fails because the pattern wants a dot after the at sign. The long link has 13
// characters before its 8192 letters and so exceeds the limit of 8192.
test("opens web and mail links only", () => {
  const { results, wanted } = compare<unknown>(
    (link) => resolveExternalUrl(link, WEB),
    [
      ["/settings", `${WEB}/settings`],
      ["https://example.com", "https://example.com/"],
      ["mailto:a@b.co?subject=Hi&attach=/etc/passwd&CC=c@d.co", "mailto:a@b.co?subject=Hi&CC=c@d.co"],
      ["//evil.test", undefined],
      ["file:///etc/passwd", undefined],
      ["javascript:alert(1)", undefined],
      ["https://a:b@example.com", undefined],
      ["mailto:a@b", undefined],
      ["mailto:a@b.co#x", undefined],
      [`https://e.co/${"a".repeat(8192)}`, undefined],
      [7, undefined],
    ],
  );
  expect(results).toEqual(wanted);
});

test("checks settings, voice tokens and badge counts", () => {
  // Here the input is itself a function, so one table can cover several parsers. `2 ** 53` is the
  // first whole number beyond the safe range, and `"7"` shows that text isn't converted.
  const { results, wanted } = compare<() => unknown>(
    (run) => run(),
    [
      [() => parsePublicOrigin(" https://a.test:8443/b?c ", "URL"), "https://a.test:8443"],
      [() => parsePublicOrigin(" ", "URL"), "URL is not configured."],
      [() => parsePublicOrigin("a.test", "URL"), "URL must be an absolute URL."],
      [() => parsePublicOrigin("ftp://a.test", "URL"), "URL must use https or http."],
      [() => parsePublicOrigin("https://a@b.test", "URL"), "URL must not contain credentials."],
      [() => parseVoiceTokenInput({ refresh: true }), { preflight: false, refresh: true }],
      [() => parseVoiceTokenInput({ refresh: "yes" }), "Invalid voice token request."],
      [() => parseVoiceTokenResponse({ token: "t", expiresAt: null }), { token: "t" }],
      [() => parseVoiceTokenResponse({ token: "t", expiresAt: "1" }), "The voice token response was invalid."],
      [() => parseNotificationBadgeCount(7), 7],
      [() => parseNotificationBadgeCount(2 ** 53), "Invalid notification badge count."],
      [() => parseNotificationBadgeCount("7"), "Invalid notification badge count."],
    ],
  );
  expect(results).toEqual(wanted);
});

const packet = (rest: object) => ({ bridge: VOICE_BRIDGE, ...rest });

// The rows come in pairs around each limit: 256 and 257 characters for an id, 4096 and 4097 for an
// error, 524,286 and 524,287 for a body. `1n` has no JSON form, and the check must answer false
// for it instead of throwing.
test("relays well-formed voice packets only", () => {
  const { results, wanted } = compare<unknown>(isVoicePacket, [
    [packet({ type: "disconnect" }), true],
    [packet({ type: "disconnect", id: "1" }), false],
    [packet({ kind: "request", id: "a".repeat(256) }), true],
    [packet({ kind: "request", id: "a".repeat(257) }), false],
    [packet({ kind: "request", id: "1", error: "x" }), false],
    [packet({ kind: "response", id: "1", error: "e".repeat(4096) }), true],
    [packet({ kind: "response", id: "1", error: "e".repeat(4097) }), false],
    [packet({ kind: "event", body: "b".repeat(524_286) }), true],
    [packet({ kind: "event", body: "b".repeat(524_287) }), false],
    [packet({ kind: "event", body: 1n }), false],
    [{ bridge: "other", kind: "event" }, false],
  ]);
  expect(results).toEqual(wanted);
});

test("random input is refused or stays on the web origin, and nothing crashes", () => {
  const { below: random, pick } = dice(7);
  // Fragments that are awkward for URL parsing, among them dot segments, escapes, a backslash, a
  // non-ASCII letter, a NUL character and a foreign origin. Joined at random, they form paths that
  // a parser could read differently from a text check.
  const PIECES = "/api/auth/ /api/desktop/settings .. %2e %65 // \\ @ : ? # text= a é \0 https://evil.test".split(" ");
  const text = () => Array.from({ length: random(6) }, () => pick(PIECES)).join("");
  // Picks one of the makers first and then calls it, so a single value is built per call.
  const value = (): unknown =>
    pick([
      text,
      () => random(9) - 4,
      () => null,
      () => undefined,
      () => [text()],
      () => ({ [text()]: text() }),
      () => new Date(),
      () => Symbol("s"),
    ])();
  const request = () =>
    pick([
      value,
      () => ({
        path: pick([text, value, () => `/api/auth/a${pick(PIECES)}`])(),
        method: pick(["GET", "post", value()]),
        ...(random(3) === 0 && { body: value() }),
      }),
    ])();

  const urls: string[] = [];
  const links: string[] = [];
  for (let round = 0; round < 10_000; round += 1) {
    for (const validate of [validateAuthRequest, validateApiRequest]) {
      const result = outcome(() => validate(request(), WEB));
      // Both validators return an object on success, so a string here is the message of a refusal.
      if (typeof result !== "string") urls.push((result as { url: URL }).url.href);
    }
    // A blocked link is recorded as `mailto:`, which the pattern at the end accepts.
    links.push(resolveExternalUrl(value(), WEB) ?? "mailto:");
    // Runs outside `outcome`, as does `readEnvelope` below, so any error that they throw fails the
    // test.
    isVoicePacket(packet({ kind: pick(["request", "event", value()]), id: value(), body: value() }));
    outcome(() => parseVoiceTokenInput(value()));
    outcome(() => parseNotificationBadgeCount(value()));
    const envelope = { type: pick(["invoke", "send", "fetch", "link", value()]), id: value(), channel: value() };
    // `JSON.stringify` gives undefined for undefined and for symbols, hence the fallback to an
    // empty text.
    readEnvelope(pick([text(), JSON.stringify(value()) ?? "", JSON.stringify({ ...envelope, request: value() })]));
  }
  // Guards the next check, which would also hold if no request had been accepted at all.
  expect(urls.length).toBeGreaterThan(100);
  expect(urls.filter((url) => !url.startsWith(`${WEB}/api/`))).toEqual([]);
  // The host part of a web link may contain no at sign, so a link with a user name in it would
  // show up here.
  expect(links.filter((link) => !/^(https?:\/\/[^/@]+\/|mailto:)/.test(link))).toEqual([]);
});
