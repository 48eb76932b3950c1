import { Effect, Fiber } from "effect";
import { TestClock } from "effect/testing";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { FakeShell } from "../shell/fake";
import type { Storage } from "../storage";
import { startWebService } from "../testing/web-service";
import { codeOfLink } from "./hand-off";
import { makeAuth, type Auth } from "./service";

let service: Awaited<ReturnType<typeof startWebService>>;
beforeEach(async () => (service = await startWebService()));
afterEach(() => service.close());

const COOKIES = { "better-auth.session_token": { value: "s1" } };

interface Scene {
  auth: Auth;
  shell: FakeShell;
  keys: (string | null | undefined)[];
  pushed: unknown[];
  /** Starts to watch the session and waits for the first answer. */
  start: Effect.Effect<unknown, unknown>;
  looks: (count: number) => Effect.Effect<void>;
}

function scene(play: (scene: Scene) => Effect.Effect<unknown, unknown>, items: Record<string, unknown> = {}) {
  const values = new Map(Object.entries(items));
  const storage: Storage = {
    load: Effect.void,
    flush: Effect.void,
    getItem: (name) => values.get(name) ?? null,
    setItem: (name, value) => void values.set(name, value),
    isLoaded: () => true,
  };
  const shell = new FakeShell();
  const keys: (string | null | undefined)[] = [];
  const pushed: unknown[] = [];
  const made = makeAuth({
    shell,
    storage,
    config: { convexUrl: "http://127.0.0.1:1", webUrl: service.origin },
    windows: { sendToApp: () => {}, sendToSignIn: (channel, payload) => pushed.push([channel.name, payload]) },
    log: () => {},
    args: [],
    userAgent: () => "Velto test",
    served: Promise.resolve(),
  });
  const looks = (count: number) =>
    Effect.promise(async () => {
      await vi.waitFor(() => {
        expect(service.requests("/api/auth/get-session")).toHaveLength(count);
        expect(pushed).toHaveLength(count);
      });
      // The page is told of a state first; what follows from it runs after this.
      await new Promise((resolve) => setImmediate(() => setImmediate(resolve)));
    });
  const played = Effect.flatMap(made, (auth) =>
    play({
      auth,
      shell,
      keys,
      pushed,
      looks,
      start: auth.start((key) => Effect.sync(() => keys.push(key))),
    }),
  );
  return Effect.runPromise(Effect.provide(Effect.scoped(played), TestClock.layer()));
}

const fail = (status: number) => {
  service.answers["/api/auth/get-session"] = (_, response) => void response.writeHead(status).end("{}");
};

test("looks again after 2, 5, 15, 30 and 60 seconds while the service is down, and no more once it answers", () => {
  fail(503);
  return scene(
    ({ start, looks, keys }) =>
      Effect.gen(function* () {
        yield* start;
        yield* looks(1);
        expect(keys).toEqual([undefined]);
        for (const [index, seconds] of [2, 5, 15, 30, 60, 60].entries()) {
          yield* TestClock.adjust(`${seconds * 1000 - 1} millis`);
          yield* looks(index + 1);
          yield* TestClock.adjust("1 millis");
          yield* looks(index + 2);
        }
        delete service.answers["/api/auth/get-session"];
        yield* TestClock.adjust("60 seconds");
        yield* looks(8);
        expect(keys.at(-1)).toBe('["u1","s1","o1"]');
        yield* TestClock.adjust("60 seconds");
        yield* looks(8);
      }),
    { "velto-desktop_cookies": COOKIES },
  );
});

test("an outage later keeps the member signed in, a 401 doesn't", () =>
  scene(
    ({ auth, start, looks, keys }) =>
      Effect.gen(function* () {
        yield* start;
        yield* looks(1);
        for (const status of [500, 302, 200]) {
          fail(status);
          yield* auth.refreshSession(true);
        }
        yield* looks(4);
        expect(keys).toHaveLength(1);
        yield* auth.refreshSession();
        yield* looks(4);
        fail(401);
        yield* auth.refreshSession(true);
        yield* looks(5);
        expect(keys.at(-1)).toBeNull();
      }),
    { "velto-desktop_cookies": COOKIES },
  ));

test("another organisation shows as soon as the service goes on, when its answer never came", () =>
  scene(
    ({ auth, start, looks, keys }) =>
      Effect.gen(function* () {
        yield* start;
        yield* looks(1);
        const path = "/api/auth/organization/set-active";
        service.answers[path] = service.answers["/api/auth/get-session"] = (_, response) => void response.destroy();
        yield* Effect.flip(auth.authRequest({ path, method: "POST", body: "{}" }));
        yield* looks(2);
        yield* TestClock.adjust("2 seconds");
        yield* looks(3);
        delete service.answers["/api/auth/get-session"];
        yield* TestClock.adjust("2 seconds");
        yield* looks(4);
        // The change took longer than the request that looked for it.
        service.organization = "o2";
        yield* TestClock.adjust("2 seconds");
        yield* looks(5);
        yield* TestClock.adjust("60 seconds");
        yield* looks(5);
        expect(keys).toEqual(['["u1","s1","o1"]', '["u1","s1","o2"]']);
      }),
    { "velto-desktop_cookies": COOKIES },
  ));

test("a page that finds no session any more isn't the only one to know", () =>
  scene(
    ({ auth, start, looks, keys }) =>
      Effect.gen(function* () {
        yield* start;
        yield* looks(1);
        const path = "/api/auth/get-session";
        service.answers[path] = (_, response) => void response.end("null");
        expect(yield* auth.authRequest({ path, method: "GET" })).toEqual({ status: 200, body: "null" });
        yield* Effect.promise(() => vi.waitFor(() => expect(keys).toEqual(['["u1","s1","o1"]', null])));
      }),
    { "velto-desktop_cookies": COOKIES },
  ));

test("a sign-in link counts once, and only for a sign-in that was begun here", () =>
  scene(({ auth, shell, pushed }) =>
    Effect.gen(function* () {
      const { requestAuth, authenticate } = auth.bridges;
      const refusal = (work: Effect.Effect<unknown, Error>) => Effect.map(Effect.flip(work), ({ message }) => message);
      const foreign = Buffer.from('{"identifier":"x","state":"y"}').toString("base64url");
      expect(yield* refusal(authenticate({ token: foreign }))).toMatch("used already or has expired");
      expect(service.seen).toEqual([]);
      expect(pushed).toHaveLength(1);

      yield* requestAuth(null);
      const code = codeOfLink(service.signInPage(shell.links[0]!))!;
      yield* authenticate({ token: code });
      const { headers, body } = service.requests("/api/auth/electron/token")[0]!;
      expect(headers.origin).toBe(service.origin);
      expect(Object.keys(JSON.parse(body) as object)).toEqual(["token", "state", "code_verifier"]);
      expect(yield* refusal(authenticate({ token: code }))).toMatch("used already or has expired");

      for (const input of [{ token: "" }, { token: "a".repeat(8193) }, null])
        expect(yield* refusal(authenticate(input))).toBe("Invalid authorization code.");
      for (const input of [[], { other: "" }, { requestSignUp: "yes" }, { callbackURL: "https://evil.test/" }])
        expect(yield* refusal(requestAuth(input))).toBe("Invalid sign-in options.");
    }),
  ));

test("signing out counts at once, and at the web service as soon as it answers", () => {
  const path = "/api/auth/sign-out";
  const items: Record<string, unknown> = { "velto-desktop_cookies": COOKIES };
  return scene(
    ({ auth, start, looks, keys }) =>
      Effect.gen(function* () {
        yield* start;
        yield* looks(1);
        service.answers[path] = (_, response) => void response.destroy();
        // A request that is under way when the member signs out, and brings back a cookie of the old session.
        let answerLook!: () => void;
        service.answers["/api/auth/get-session"] = (_, response) => {
          answerLook = () =>
            response
              .setHeader("set-cookie", "better-auth.session_token=s1; Max-Age=600")
              .end('{"user":{"id":"u1"},"session":{"id":"s1"}}');
        };
        const look = yield* Effect.forkChild(auth.refreshSession(true), { startImmediately: true });
        yield* Effect.promise(() => vi.waitFor(() => expect(answerLook).toBeDefined()));
        const answer = yield* auth.authRequest({ path, method: "POST", body: "{}" });
        expect(answer).toEqual({ status: 200, body: '{"success":true}' });
        answerLook();
        yield* Fiber.join(look);
        yield* Effect.promise(() => vi.waitFor(() => expect(keys.at(-1)).toBeNull()));
        expect(yield* auth.apiRequest({ path: "/api/desktop/settings", method: "GET" })).toMatchObject({ status: 401 });

        yield* Effect.promise(() => vi.waitFor(() => expect(service.requests(path)).toHaveLength(1)));
        delete service.answers[path];
        while (service.requests(path).length < 2) {
          yield* TestClock.adjust("10 seconds");
          yield* Effect.promise(() => new Promise((resolve) => setImmediate(resolve)));
        }
        expect(service.requests(path)[1]!.headers.cookie).toBe("better-auth.session_token=s1");
        yield* TestClock.adjust("60 seconds");
        expect(service.requests(path)).toHaveLength(2);
      }),
    items,
  );
});
