import { Effect, FiberHandle, Queue, type Scope } from "effect";
import type { DesktopUser } from "../preload/desktop-types";
import { listen } from "../scope";
import { sessionKey, type SessionState, type SessionStore } from "./session";
import { userForPages } from "./sign-in";

const RETRY_DELAYS_MS = [2000, 5000, 15_000, 30_000, 60_000];

export interface SessionWatch {
  store: SessionStore;
  /** A session may be stored while the service is down. */
  hasCookie: () => boolean;
  /** Reads the session again in the background. */
  refresh: () => void;
  onUser: (user: DesktopUser | null) => void;
  /**
   * Called once for each new key; the next state waits until it has finished. Undefined while the service hasn't
   * answered about the stored session.
   */
  onSessionKey: (key: string | null | undefined) => Effect.Effect<void>;
}

/** Follows the session for the life of the scope. When several states arrive meanwhile, only the newest counts. */
export const watchSession = ({
  store,
  hasCookie,
  refresh,
  onUser,
  onSessionKey,
}: SessionWatch): Effect.Effect<void, never, Scope.Scope> =>
  Effect.gen(function* () {
    const states = yield* Queue.sliding<SessionState>(1);
    const retry = yield* FiberHandle.make();
    let lastKey: string | null | undefined;
    let attempt = 0;

    const follow = (state: SessionState) =>
      Effect.gen(function* () {
        if (state.pending) return;
        onUser(userForPages(state.data?.user));
        const key = sessionKey(state.data);
        const isTransient = state.error !== null && state.error.status !== 401;
        const isUnanswered = key === null && isTransient && hasCookie();
        // A computer often starts before its network does; most likely the member is still signed in.
        if (isUnanswered && lastKey === undefined) yield* onSessionKey(undefined);
        else if (key !== lastKey) {
          lastKey = key;
          yield* onSessionKey(key);
        }
        yield* FiberHandle.clear(retry);
        if (isUnanswered) {
          const delay = RETRY_DELAYS_MS[Math.min(attempt, RETRY_DELAYS_MS.length - 1)]!;
          attempt += 1;
          yield* FiberHandle.run(retry, Effect.andThen(Effect.sleep(delay), Effect.sync(refresh)));
        } else if (!isTransient) attempt = 0;
      });

    yield* listen(() => store.subscribe((state) => void Queue.offerUnsafe(states, state)));
    yield* Effect.forkScoped(Effect.forever(Effect.flatMap(Queue.take(states), follow)));
  });
