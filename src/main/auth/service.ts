import { Clock, Effect, FiberHandle, Queue, Scope, Semaphore } from "effect";
import { AUTH_IPC, DESKTOP_AUTH } from "../channels";
import { DesktopInputError, describeError, type NativeError } from "../errors";
import type { Log } from "../log";
import type { DesktopConfig, DesktopResponse, DesktopUser, SignInFailure, VoiceToken } from "../preload/desktop-types";
import { RYN_SCHEME } from "../ryn/validation";
import { listen, makeTasks, native, runAsPromise } from "../scope";
import type { Shell } from "../shell/port";
import type { Storage } from "../storage";
import { isRecord, parseJson } from "../validation/record";
import type { Windows } from "../windows";
import { makeClient } from "./client";
import { makeCookieJar } from "./cookies";
import { codeOfLink, makeHandOff } from "./hand-off";
import { makeRequests } from "./requests";
import { makeSessionStore, sessionKey, type SessionState } from "./session";
import { parseSignInOptions } from "./sign-in-options";

const SESSION_POLL_SECONDS = 300;
const FOCUS_REFRESH_MS = 30_000;
const RETRY_DELAYS_MS = [2000, 5000, 15_000, 30_000, 60_000];
const MAX_CODE = 8192;

type Answer<A> = Effect.Effect<A, NativeError | DesktopInputError>;

export interface Auth {
  bridges: {
    authenticate: (input: unknown) => Answer<void>;
    getUser: Answer<DesktopUser | null>;
    requestAuth: (input: unknown) => Answer<void>;
    signOut: Answer<void>;
  };
  authRequest: (input: unknown) => Answer<DesktopResponse>;
  apiRequest: (input: unknown) => Answer<DesktopResponse>;
  voiceToken: (input: unknown) => Answer<VoiceToken>;
  /** Unless forced, a session seen within the last half minute is good enough. Never fails. */
  refreshSession: (force?: boolean) => Effect.Effect<void>;
  /** Watches the session for the life of the service; completes after the first look. */
  start: (onSessionKey: (key: string | null) => Effect.Effect<void>) => Effect.Effect<void, unknown>;
}

export interface AuthOptions {
  shell: Shell;
  config: DesktopConfig;
  storage: Storage;
  windows: Pick<Windows, "sendToApp" | "sendToSignIn">;
  log: Log;
  /** The program's own arguments: the link of a sign-in may have started it. */
  args: readonly string[];
  userAgent: () => string;
}

/** The only holder of the session: signs in through the system's browser and keeps an eye on what became of it. */
export const makeAuth = (options: AuthOptions): Effect.Effect<Auth, never, Scope.Scope> =>
  Effect.gen(function* () {
    const { shell, config, storage, windows, log, args, userAgent } = options;
    const { webUrl } = config;
    const scope = yield* Effect.scope;
    const tasks = yield* makeTasks(log);
    const retry = yield* FiberHandle.make();
    const ended = yield* Effect.acquireRelease(
      Effect.sync(() => new AbortController()),
      (controller) => Effect.sync(() => controller.abort()),
    );
    const loaded = () => runAsPromise(storage.load);
    const cookies = makeCookieJar(storage);
    const send = makeClient({ webUrl, userAgent, cookies, loaded, signal: ended.signal });
    const handOff = makeHandOff(storage);
    const store = makeSessionStore(send, webUrl);
    const refreshLock = Semaphore.makeUnsafe(1);
    let lastRefresh = Number.NEGATIVE_INFINITY;

    const refreshSession = (force = false) =>
      refreshLock.withPermit(
        Effect.gen(function* () {
          const now = yield* Clock.currentTimeMillis;
          if (!force && now - lastRefresh < FOCUS_REFRESH_MS) return;
          lastRefresh = now;
          yield* Effect.catch(
            native(() => store.refetch()),
            (error) => Effect.sync(() => log("Couldn't refresh desktop session", error)),
          );
        }),
      );

    const requests = makeRequests({
      webUrl,
      userAgent,
      send,
      cookie: () => loaded().then(cookies.header),
      refresh: () => tasks(refreshSession(true)),
    });

    const report = (failure: SignInFailure) => {
      windows.sendToApp(AUTH_IPC.error, failure);
      windows.sendToSignIn(AUTH_IPC.error, failure);
    };

    async function exchange(code: string): Promise<void> {
      await loaded();
      const request = handOff.redeem(code);
      if (!request) {
        const message = "This sign-in link was used already or has expired. Sign in again.";
        // Any page can open such a link, so a member who is signed in isn't bothered with it.
        windows.sendToSignIn(AUTH_IPC.error, { message });
        throw new Error(message);
      }
      const url = new URL("/api/auth/electron/token", webUrl);
      const { status, body } = await send({ url, method: "POST", body: JSON.stringify(request) }).catch(
        (error: unknown) => {
          report({ message: describeError(error), path: url.href });
          throw error;
        },
      );
      if (status === 200) return;
      const failure = failureOf(status, body);
      report({ ...failure, path: url.href });
      throw new Error(failure.message);
    }

    const signInWith = (code: string) =>
      Effect.andThen(
        native(() => exchange(code)),
        refreshSession(true),
      );

    const followLink = (link: string | undefined): Effect.Effect<void> => {
      const code = link === undefined ? undefined : codeOfLink(link);
      if (code === undefined) return Effect.void;
      return Effect.catch(signInWith(code), (error) => Effect.sync(() => log("Desktop sign-in failed", error)));
    };

    shell.schemes(DESKTOP_AUTH.scheme, RYN_SCHEME);
    if (!shell.linkHandler(DESKTOP_AUTH.scheme)) log("Couldn't register the Velto sign-in protocol.");
    const onMac = shell.platform === "darwin";
    yield* listen(() =>
      shell.on("second-start", (others) => {
        if (!onMac) tasks(followLink(others.find(isAppLink)));
      }),
    );
    yield* listen(() =>
      shell.on("open-url", (url) => {
        if (onMac) tasks(followLink(url));
      }),
    );

    const bridges: Auth["bridges"] = {
      authenticate: (input) => {
        const code = isRecord(input) ? input.token : undefined;
        return typeof code === "string" && code.length >= 1 && code.length <= MAX_CODE
          ? signInWith(code)
          : Effect.fail(new DesktopInputError("Invalid authorization code."));
      },
      getUser: native(async (signal) => {
        const { status, body } = await send({ url: new URL("/api/auth/get-session", webUrl), signal });
        if (status >= 400 && status !== 401) throw new Error(failureOf(status, body).message);
        const value = parseJson(body);
        return isRecord(value) ? normalizeUser(value.user) : null;
      }),
      requestAuth: (input) =>
        native(async () => {
          const signInOptions = parseSignInOptions(input, webUrl);
          await loaded();
          await shell.openExternal(handOff.begin(webUrl, signInOptions).href);
        }),
      signOut: Effect.andThen(
        native(async () => {
          const url = new URL("/api/auth/sign-out", webUrl);
          const { status, body } = await send({ url, method: "POST", body: "{}" });
          if (status >= 300) throw new Error(failureOf(status, body).message);
          cookies.clear();
        }),
        refreshSession(true),
      ),
    };

    let lastKey: string | null | undefined;
    let attempt = 0;

    const follow = (state: SessionState, onSessionKey: (key: string | null) => Effect.Effect<void>) =>
      Effect.gen(function* () {
        if (state.pending) return;
        const user = normalizeUser(state.data?.user);
        windows.sendToApp(AUTH_IPC.userUpdated, user);
        windows.sendToSignIn(AUTH_IPC.userUpdated, user);
        const key = sessionKey(state.data);
        if (key !== lastKey) {
          lastKey = key;
          yield* onSessionKey(key);
        }
        yield* FiberHandle.clear(retry);
        const transient = state.error !== null && state.error.status !== 401;
        if (key === null && transient && cookies.header() !== "") {
          const delay = RETRY_DELAYS_MS[Math.min(attempt, RETRY_DELAYS_MS.length - 1)]!;
          attempt += 1;
          // The refresh runs apart: the state that it brings cancels this very timer.
          const refresh = Effect.sync(() => tasks(refreshSession(true)));
          yield* FiberHandle.run(retry, Effect.andThen(Effect.sleep(delay), refresh));
        } else if (!transient) attempt = 0;
      });

    return {
      bridges,
      authRequest: (input) => native((signal) => requests.authRequest(input, signal)),
      apiRequest: (input) => native((signal) => requests.apiRequest(input, signal)),
      voiceToken: (input) => native((signal) => requests.voiceToken(input, signal)),
      refreshSession,
      start: (onSessionKey) =>
        Effect.gen(function* () {
          yield* storage.load;
          const states = yield* Queue.sliding<SessionState>(1);
          const subscribe = () => store.subscribe((state) => void Queue.offerUnsafe(states, state));
          yield* Effect.provideService(listen(subscribe), Scope.Scope, scope);
          const consume = Effect.flatMap(Queue.take(states), (state) => follow(state, onSessionKey));
          yield* Effect.forkIn(Effect.forever(consume), scope);
          const poll = Effect.andThen(Effect.sleep(SESSION_POLL_SECONDS * 1000), refreshSession(true));
          yield* Effect.forkIn(Effect.forever(poll), scope);
          if (!onMac) for (const link of args.filter(isAppLink)) yield* followLink(link);
          yield* refreshSession(true);
        }),
    };
  });

const isAppLink = (text: string) => text.startsWith(`${DESKTOP_AUTH.scheme}:`);

function normalizeUser(value: unknown): DesktopUser | null {
  return isRecord(value) ? (value as unknown as DesktopUser) : null;
}

function failureOf(status: number, body: string): SignInFailure & { message: string } {
  const value = parseJson(body);
  const { message, code } = isRecord(value) ? value : {};
  return {
    status,
    message: typeof message === "string" && message ? message : `The service answered with an error (${status}).`,
    ...(typeof code === "string" && { code }),
  };
}
