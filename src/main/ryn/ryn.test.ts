import { Effect, Exit, Scope } from "effect";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { FakeShell } from "../shell/fake";
import { startWebService } from "../testing/web-service";
import { installRynProtocol } from "./protocol";

const PAGE = "http://velto.localhost";
const SESSION = "velto-ryn://api/ryn/v1/session";
const json = { "content-type": "application/json" };

let service: Awaited<ReturnType<typeof startWebService>>;
let tokenStatus: number;
let scope: Scope.Closeable;
let shell: FakeShell;

beforeEach(async () => {
  service = await startWebService();
  tokenStatus = 200;
  shell = new FakeShell();
  scope = Scope.makeUnsafe();
  const authRequest = () => Effect.sync(() => ({ status: tokenStatus, body: '{"token":"t1"}' }));
  await Effect.runPromise(Scope.provide(installRynProtocol({ shell, webOrigin: service.origin, authRequest }), scope));
});
afterEach(async () => {
  await Effect.runPromise(Scope.close(scope, Exit.void));
  await service.close();
});

const ask = (url: string, init?: RequestInit, initiator = PAGE) =>
  shell.chatHandler!(new Request(url, init), initiator);

async function refusal(url: string, init?: RequestInit, initiator?: string): Promise<string> {
  const response = await ask(url, init, initiator);
  expect(response.status).toBe(400);
  expect(response.headers.get("access-control-allow-origin")).toBe(initiator ? null : PAGE);
  return ((await response.json()) as { error: { message: string } }).error.message;
}

const post = (body: string, headers: Record<string, string> = json) => ({ method: "POST", headers, body });
const preflight = (headers: Record<string, string>) => ({ method: "OPTIONS", headers });
const METHOD = "Unsupported chat request method.";
const PARAMETERS = "Invalid chat stream parameters.";

test("refuses what no chat screen sends, before anything leaves", async () => {
  const cases: [string, RequestInit | undefined, string, string?][] = [
    [SESSION, post("{}"), "This window can't connect to chat.", "https://evil.test"],
    ["velto-ryn://other/ryn/v1/session", post("{}"), "Invalid chat request URL."],
    ["velto-ryn://api:1/ryn/v1/session", post("{}"), "Invalid chat request URL."],
    [`${SESSION}#x`, post("{}"), "Invalid chat request URL."],
    [`${SESSION}/a/delete`, post("{}"), "This chat endpoint is not available."],
    [`${SESSION}/../../../api/auth/x`, post("{}"), "This chat endpoint is not available."],
    [SESSION, undefined, METHOD],
    [`${SESSION}/a/stream`, post("{}"), METHOD],
    [`${SESSION}?startIndex=1`, post("{}"), PARAMETERS],
    [`${SESSION}/a/stream?startIndex=1&startIndex=1`, undefined, PARAMETERS],
    [`${SESSION}/a/stream?startIndex=-1`, undefined, PARAMETERS],
    [`${SESSION}/a/stream?startIndex=9007199254740992`, undefined, PARAMETERS],
    [`${SESSION}/a/stream?includeTailIndex=true`, undefined, PARAMETERS],
    [SESSION, post("{}", { ...json, "x-velto-ryn-chat-id": "a".repeat(513) }), "Invalid chat request header."],
    [
      SESSION,
      preflight({ "access-control-request-method": "POST", "access-control-request-headers": "Authorization" }),
      "Unsupported chat request header.",
    ],
    [SESSION, post("{}", { "content-type": "text/plain" }), "Chat requests require JSON."],
    [SESSION, post("[]"), "Invalid chat request body."],
    [SESSION, post(`"${"a".repeat(1_048_575)}"`), "The chat message is too large."],
  ];
  const messages = [];
  for (const [url, init, , initiator] of cases) messages.push(await refusal(url, init, initiator));
  expect(messages).toEqual(cases.map(([, , message]) => message));

  tokenStatus = 401;
  expect(await refusal(SESSION, post("{}"))).toBe("Sign in to Velto to connect to chat.");
  expect(service.seen).toEqual([]);
});

test("answers a preflight itself", async () => {
  const response = await ask(`${SESSION}/a/stream`, preflight({ "access-control-request-method": "GET" }));
  expect([response.status, response.headers.get("access-control-allow-origin")]).toEqual([204, PAGE]);
});

test("streams chunk by chunk with the member's token, and ends with the program", async () => {
  const closed = vi.fn();
  service.answers["/ryn/v1/session/a/stream"] = (_, response) => {
    response.writeHead(429, { "retry-after": "5", "x-other": "1" }).write("first");
    response.on("close", closed);
  };
  const response = await ask(`${SESSION}/a/stream?startIndex=3`, {
    headers: { "x-velto-ryn-chat-id": "c1", "x-more": "1" },
  });
  const { headers, url } = service.seen[0]!;
  expect([url, headers.authorization, headers["x-velto-ryn-chat-id"], headers["x-more"]]).toEqual([
    "/ryn/v1/session/a/stream?startIndex=3",
    "Bearer t1",
    "c1",
    undefined,
  ]);
  expect([response.status, response.headers.get("retry-after"), response.headers.get("x-other")]).toEqual([
    429,
    "5",
    null,
  ]);
  const reader = response.body!.getReader();
  expect(new TextDecoder().decode((await reader.read()).value)).toBe("first");
  await Effect.runPromise(Scope.close(scope, Exit.void));
  await expect(reader.read()).rejects.toThrow("aborted");
  await vi.waitFor(() => expect(closed).toHaveBeenCalled());
  expect(shell.chatHandler).toBeNull();
});

test("tells of an upstream redirect as of any other failed connection", async () => {
  service.answers["/ryn/v1/session"] = (_, response) => void response.writeHead(302, { location: "/x" }).end();
  const response = await ask(SESSION, post("{}"));
  expect([response.status, await response.text()]).toEqual([
    502,
    '{"error":{"code":"desktop_chat_unavailable","message":"Velto couldn\'t connect to chat. Try again."}}',
  ]);
});
