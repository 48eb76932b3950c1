import { Clock, Effect, FiberHandle, Scope, Semaphore } from "effect";
import { AUTH_IPC, DESKTOP_AUTH } from "../channels";
import { DesktopInputError, type NativeError } from "../errors";
import { type Log, untilItWorks } from "../log";
import type { DesktopConfig, DesktopResponse, DesktopUser, VoiceToken } from "../preload/desktop-types";
import { RYN_SCHEME } from "../ryn/validation";
import { listen, makeTasks, native, runAsPromise } from "../scope";
import type { Shell } from "../shell/port";
import type { Storage } from "../storage";
import { isRecord } from "../validation/record";
import type { Windows } from "../windows/windows";
import { makeClient } from "./client";
import { makeCookieJar } from "./cookies";
import { codeOfLink } from "./hand-off";
import { makeLastAnswers } from "./last-answers";
import { makeLeftSessions } from "./left-sessions";
import { makeRequests } from "./requests";
import { makeSessionStore } from "./session";
import { type SessionWatch, watchSession } from "./session-watch";
import { makeSignIn } from "./sign-in";

const SESSION_POLL_SECONDS = 300;
const FOCUS_REFRESH_MS = 30_000;
const PURSUIT_MS = 2000;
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
  /** Whether a session is stored here; only the service knows whether it is still valid. */
  isRemembered: () => boolean;
  /** Asks the service for the session. Unless forced, an answer of the last half minute is good enough. Never fails. */
  refreshSession: (force?: boolean) => Effect.Effect<void>;
  /** Watches the session for the life of the service; completes after the first answer. */
  start: (onSessionKey: SessionWatch["onSessionKey"]) => Effect.Effect<void, unknown>;
}

interface AuthOptions {
  shell: Shell;
  config: DesktopConfig;
  storage: Storage;
  windows: Pick<Windows, "sendToApp" | "sendToSignIn">;
  log: Log;
  /** The program's own arguments, which may contain the link of a sign-in. */
  args: readonly string[];
  userAgent: () => string;
  /** The service can be asked; requests wait for it. */
  served: Promise<void>;
}

/**
 * The only holder of the session: signs the member in through the system's browser and follows the session from then
 * on.
 */
export const makeAuth = (options: AuthOptions): Effect.Effect<Auth, never, Scope.Scope> =>
  Effect.gen(function* () {
    const { shell, config, storage, windows, log, args, userAgent, served } = options;
    const { webUrl } = config;
    const fetch: Shell["fetch"] = (url, request) => shell.fetch(url, request);
    const scope = yield* Effect.scope;
    const tasks = yield* makeTasks(log);
    const ended = yield* Effect.acquireRelease(
      Effect.sync(() => new AbortController()),
      (controller) => Effect.sync(() => controller.abort()),
    );
    const loaded = () => served.then(() => runAsPromise(storage.load));
    const cookies = makeCookieJar(storage);
    const send = makeClient({ fetch, webUrl, userAgent, cookies, loaded, signal: ended.signal });
    const store = makeSessionStore(send, webUrl);

    const lock = Semaphore.makeUnsafe(1);
    let lastRefresh = Number.NEGATIVE_INFINITY;
    const { failed, worked } = untilItWorks(log);
    const look = Effect.gen(function* () {
      lastRefresh = yield* Clock.currentTimeMillis;
      const answered = yield* native(() => store.refetch());
      worked();
      return answered;
    });
    const refreshSession = (force = false) =>
      lock.withPermit(
        Effect.gen(function* () {
          const now = yield* Clock.currentTimeMillis;
          if (!force && now - lastRefresh < FOCUS_REFRESH_MS) return;
          yield* Effect.catch(look, (error) => Effect.sync(() => failed("Couldn't refresh desktop session", error)));
        }),
      );
    const refresh = () => tasks(refreshSession(true));
    const pursuit = yield* FiberHandle.make();
    /** After a change without an answer the service may still carry it out, so the session is read again. */
    const pursue = Effect.gen(function* () {
      const answered = lock.withPermit(Effect.catch(look, () => Effect.succeed(false)));
      while (!(yield* answered)) yield* Effect.sleep(PURSUIT_MS);
      // The service needs longer for a change than for a look at the session.
      yield* Effect.sleep(PURSUIT_MS);
      yield* refreshSession(true);
    });

    const cookie = () => loaded().then(cookies.header);
    const lastAnswers = makeLastAnswers(storage);
    const leftSessions = makeLeftSessions(storage, send, webUrl);
    /** A member who leaves a shared computer must be signed out of it, even if the web service can't be reached. */
    const signOut = async () => {
      const left = await cookie();
      if (left !== "") leftSessions.add(left);
      cookies.clear();
      lastAnswers.clear();
      store.end();
      tasks(leftSessions.end);
    };
    const requests = makeRequests({
      fetch,
      webUrl,
      userAgent,
      send,
      cookie,
      refresh,
      unanswered: () => tasks(FiberHandle.run(pursuit, pursue)),
      signOut,
      lastAnswers,
    });
    const signIn = makeSignIn({
      webUrl,
      send,
      storage,
      loaded,
      openInBrowser: (url) => shell.openExternal(url),
      report: (failure, to) => {
        if (to === "all pages") windows.sendToApp(AUTH_IPC.error, failure);
        windows.sendToSignIn(AUTH_IPC.error, failure);
      },
    });
    const signInWith = (code: string) =>
      Effect.andThen(
        native(() => signIn.exchange(code)),
        refreshSession(true),
      );
    const followLink = (link: string | undefined): Effect.Effect<void> => {
      const code = link === undefined ? undefined : codeOfLink(link);
      if (code === undefined) return Effect.void;
      return Effect.catch(signInWith(code), (error) => Effect.sync(() => log("Desktop sign-in failed", error)));
    };

    shell.schemes(DESKTOP_AUTH.scheme, RYN_SCHEME);
    if (!shell.linkHandler(DESKTOP_AUTH.scheme)) log("Couldn't register the Velto sign-in protocol.");
    // macOS reports opened links by an event; other systems pass them as arguments of a new start.
    const onMac = shell.platform === "darwin";
    yield* listen(() =>
      onMac
        ? shell.on("open-url", (url) => tasks(followLink(url)))
        : shell.on("second-start", (others) => tasks(followLink(others.find(isAppLink)))),
    );

    return {
      bridges: {
        authenticate: (input) => {
          const code = isRecord(input) ? input.token : undefined;
          return typeof code === "string" && code.length >= 1 && code.length <= MAX_CODE
            ? signInWith(code)
            : Effect.fail(new DesktopInputError("Invalid authorization code."));
        },
        getUser: native(signIn.getUser),
        requestAuth: (input) => native(() => signIn.begin(input)),
        signOut: native(signOut),
      },
      authRequest: (input) => native((signal) => requests.authRequest(input, signal)),
      apiRequest: (input) => native((signal) => requests.apiRequest(input, signal)),
      voiceToken: (input) => native((signal) => requests.voiceToken(input, signal)),
      isRemembered: () => cookies.header() !== "",
      refreshSession,
      start: (onSessionKey) =>
        Effect.gen(function* () {
          yield* storage.load;
          const watch = watchSession({
            store,
            refresh,
            onSessionKey,
            hasCookie: () => cookies.header() !== "",
            onUser: (user) => {
              windows.sendToApp(AUTH_IPC.userUpdated, user);
              windows.sendToSignIn(AUTH_IPC.userUpdated, user);
            },
          });
          yield* Scope.provide(watch, scope);
          const poll = Effect.andThen(Effect.sleep(SESSION_POLL_SECONDS * 1000), refreshSession(true));
          yield* Effect.forkIn(Effect.forever(poll), scope);
          tasks(leftSessions.end);
          if (!onMac) for (const link of args.filter(isAppLink)) yield* followLink(link);
          yield* refreshSession(true);
        }),
    };
  });

export const isAppLink = (text: string) => text.startsWith(`${DESKTOP_AUTH.scheme}:`);

const MEETING = new RegExp(
  `^${DESKTOP_AUTH.scheme.replaceAll(".", "\\.")}:/{1,2}meetings/?\\?meetingId=([\\w-]{1,256})$`,
  "i",
);

/** The page of the workspace that a link opens. Any web page can open such links: they only lead to a meeting. */
export function pageOfLink(link = ""): string | undefined {
  const meetingId = MEETING.exec(link)?.[1];
  return meetingId && `/meetings?meetingId=${meetingId}`;
}
