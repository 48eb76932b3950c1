/*
 * Runs the request functions against a local web service and checks the answers, the errors and
 * what was sent. Each test gets a new service and a signed-in cookie, then sets service.answers by
 * path and reads service.seen afterwards. The helper requests builds a fresh client per call,
 * while the shell, the refresh mock and the stored values last for the whole run. The final test
 * replaces send as well, so it needs no handler on the service.
 */
import type { ServerResponse } from "node:http";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { FakeShell } from "../shell/fake";
import { startWebService } from "../testing/web-service";
import type { Storage } from "../storage";
import { makeLastAnswers } from "./last-answers";
import { makeRequests, sendApiRequest } from "./requests";

const shell = new FakeShell();
let service: Awaited<ReturnType<typeof startWebService>>;
let cookie: string;
const refresh = vi.fn();
beforeEach(async () => {
  service = await startWebService();
  cookie = "better-auth.session_token=s1";
  refresh.mockClear();
});
afterEach(() => service.close());

const MAPPING = "/api/import/generate-mapping";
const SEQUENCE = "/api/generation/generate-sequence-text";

/**
 * Not emptied between tests or clients, which is what lets a later client find answers that an
 * earlier one stored.
 */
const values = new Map<string, unknown>();
const storage = {
  getItem: (name: string) => values.get(name) ?? null,
  setItem: (name: string, value: unknown) => void values.set(name, value),
} as Storage;

/**
 * Call it inside a test, since service exists only once beforeEach has run. The cookie is read at
 * each request, so a test can sign out by emptying the variable.
 */
const requests = (options: Partial<Parameters<typeof makeRequests>[0]> = {}) =>
  makeRequests({
    fetch: (url, request) => shell.fetch(url, request),
    webUrl: service.origin,
    userAgent: () => "Velto test",
    send: async () => ({ status: 200, body: "{}" }),
    cookie: async () => cookie,
    refresh,
    unanswered: () => {},
    signOut: async () => {},
    lastAnswers: makeLastAnswers(storage),
    ...options,
  });

const ask = (path: string) => requests().apiRequest({ path, method: "POST", body: "{}" });

// The last column is the expected answer, or the error's message if it is a string. 1_048_577 is
// one byte more than 1024 * 1024: one row only announces that length in a header, the other really
// sends it without announcing it.
test.each<[string, string, (response: ServerResponse) => void, unknown]>([
  [
    "JSON",
    SEQUENCE,
    (r) => r.setHeader("content-type", "Application/JSON; a=b").end('{"a":1}'),
    { status: 200, body: '{"a":1}' },
  ],
  [
    "an error page",
    SEQUENCE,
    (r) => r.writeHead(500, { "content-type": "text/html" }).end("<p>"),
    { status: 500, body: "" },
  ],
  ["a plain mapping", MAPPING, (r) => r.setHeader("content-type", "text/plain").end("{}"), { status: 200, body: "{}" }],
  [
    "plain text elsewhere",
    SEQUENCE,
    (r) => r.setHeader("content-type", "text/plain").end("{}"),
    { status: 200, body: "" },
  ],
  ["nothing", SEQUENCE, (r) => r.writeHead(204).end(), { status: 204, body: "" }],
  ["a redirect", SEQUENCE, (r) => r.writeHead(302, { location: "/elsewhere" }).end(), "API redirects are not allowed."],
  [
    "a long answer",
    SEQUENCE,
    (r) => r.writeHead(200, { "content-length": 1_048_577 }).write("{"),
    "The API response was too large.",
  ],
  ["an endless answer", SEQUENCE, (r) => void r.write(Buffer.alloc(1_048_577, " ")), "The API response was too large."],
])("reads %s", async (_, path, respond, result) => {
  service.answers[path] = (__, response) => respond(response);
  expect(await ask(path).catch((error: Error) => error.message)).toEqual(result);
  // A redirect that was followed would show up as a second request.
  expect(service.seen).toHaveLength(1);
  expect(service.seen[0]!.headers).toMatchObject({
    accept: "application/json",
    "content-type": "application/json",
    cookie,
    origin: service.origin,
    "user-agent": "Velto test",
  });
});

test("an answer that never comes is given up", async () => {
  // The handler never responds, so only the 20 ms time-out below can end the request.
  service.answers[MAPPING] = () => {};
  const request = { url: new URL(MAPPING, service.origin), method: "POST", body: "{}" };
  await expect(
    sendApiRequest(request, { fetch: (url, sent) => shell.fetch(url, sent), cookie, userAgent: "", timeoutMs: 20 }),
  ).rejects.toThrow("The request timed out. Try again.");
});

test("gives voice tokens to signed-in members", async () => {
  const path = "/api/voice/token";
  const token = () => requests().voiceToken({ refresh: true, preflight: true });
  const answer = (status: number, body = '{"token":"t","expiresAt":5}') => {
    service.answers[path] = (_, response) => void response.writeHead(status).end(body);
  };
  answer(200);
  await expect(token()).resolves.toEqual({ token: "t", expiresAt: 5 });
  expect(service.seen[0]!.url).toBe(`${path}?preflight=true&refresh=true`);
  answer(501);
  await expect(token()).rejects.toThrow("No telephone service is connected.");
  answer(403);
  await expect(token()).rejects.toThrow("Velto couldn't get a voice token. Try again.");
  // A hotel's network answers like this until the guest has paid.
  answer(200, "<!doctype html><title>Welcome</title>");
  await expect(token()).rejects.toThrow("Velto couldn't get a voice token. Try again.");
  // None of the failures so far may refresh the session; only the 401 that follows does.
  expect(refresh).not.toHaveBeenCalled();
  answer(401);
  await expect(token()).rejects.toThrow("Your Velto session expired. Sign in again to use voice.");
  expect(refresh).toHaveBeenCalledOnce();

  cookie = "";
  await expect(token()).rejects.toThrow("Sign in to Velto to use voice.");
  await expect(ask(MAPPING)).resolves.toEqual({ status: 401, body: '{"error":"Unauthorized"}' });
  // The five answers set above. The two calls with an empty cookie were settled without reaching
  // the service.
  expect(service.seen).toHaveLength(5);
});

test("a window that opens while the service is away goes by its last answers, as long as the token is good", async () => {
  // Only the middle part of the token is filled, because the expiry is read from there.
  const endsAt = (seconds: number) => `.${Buffer.from(JSON.stringify({ exp: seconds })).toString("base64url")}.`;
  const soon = Math.floor(Date.now() / 1000) + 3600;
  const answers: Record<string, object | null> = {
    "/api/auth/get-session": { user: { id: "u1" }, session: { id: "s1", token: "secret" } },
    "/api/auth/convex/token": { token: endsAt(soon) },
  };
  // 0 stands for a service that can't be reached: send throws instead of answering.
  let status = 200;
  const { authRequest } = requests({
    send: async ({ url }) => {
      if (status === 0) throw new Error("Away");
      return { status, body: JSON.stringify(answers[url.pathname]) };
    },
  });
  // Asks for both paths at once and turns a rejection into text, such as "Error: Away", so that
  // one comparison covers both.
  const read = async () =>
    Promise.all(
      Object.keys(answers).map((path) =>
        authRequest({ path, method: "GET" }).then(({ body }) => JSON.parse(body) as unknown, String),
      ),
    );
  // The stored session comes back without its token "secret", and both answers carry the isLast
  // mark.
  const last = [
    { user: { id: "u1" }, session: { id: "s1" }, isLast: true },
    { token: endsAt(soon), isLast: true },
  ];
  await read();
  // The loop assigns the outer status, which send reads: first no connection, then a 502. Both
  // must fall back to the stored answers.
  for (status of [0, 502]) expect(await read()).toEqual(last);

  status = 200;
  // An expiry of 1 second after the epoch is long past, so the session's answer is withheld too,
  // although it was stored again.
  answers["/api/auth/convex/token"] = { token: endsAt(1) };
  await read();
  status = 0;
  expect(await read()).toEqual(["Error: Away", "Error: Away"]);

  status = 200;
  answers["/api/auth/convex/token"] = { token: endsAt(soon) };
  await read();
  // A null session means that it has ended, and the token's answer must go with it even though
  // that token is good for an hour.
  answers["/api/auth/get-session"] = null;
  await authRequest({ path: "/api/auth/get-session", method: "GET" });
  status = 0;
  expect(await read(), "the session has ended").toEqual(["Error: Away", "Error: Away"]);

  status = 200;
  answers["/api/auth/get-session"] = { user: { id: "u1" } };
  // With no cookie these good answers must not be stored, or they would bring back a session that
  // was signed out.
  cookie = "";
  await read();
  status = 0;
  expect(await read(), "the answers came after a sign-out").toEqual(["Error: Away", "Error: Away"]);
});
