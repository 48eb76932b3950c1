import { Cause, Effect, Exit, FiberSet, type Scope } from "effect";
import { DesktopInputError, NativeError } from "./errors";
import type { Log } from "./log";
import type { Off } from "./shell/port";

/** Attaches a listener at once and detaches it when the surrounding scope closes. */
export const listen = (attach: () => Off): Effect.Effect<Off, never, Scope.Scope> =>
  Effect.acquireRelease(Effect.sync(attach), (off) => Effect.sync(off));

/**
 * Wraps an asynchronous call of platform or network. Refused input keeps its own error type; any other error becomes a
 * failed platform call.
 */
export const native = <A>(
  call: (signal: AbortSignal) => Promise<A>,
): Effect.Effect<A, NativeError | DesktopInputError> =>
  Effect.tryPromise({
    try: call,
    catch: (cause) =>
      cause instanceof DesktopInputError || cause instanceof NativeError ? cause : new NativeError(cause),
  });

/** Starts work from a platform's callback; it ends with the scope it was made in. */
export type Tasks = (work: Effect.Effect<unknown, unknown>) => void;

export const makeTasks = (log: Log): Effect.Effect<Tasks, never, Scope.Scope> =>
  Effect.map(
    FiberSet.makeRuntime(),
    (run): Tasks =>
      (work) =>
        void run(
          Effect.catchCause(work, (cause) =>
            Effect.sync(() => {
              if (!Cause.hasInterruptsOnly(cause)) log("A background task failed", Cause.squash(cause));
            }),
          ),
        ),
  );

/** For promises that are passed to the platform: they fail with the original error instead of a wrapper. */
export async function runAsPromise<A, E>(work: Effect.Effect<A, E>, signal?: AbortSignal): Promise<A> {
  const exit = await Effect.runPromiseExit(work, signal && { signal });
  if (Exit.isSuccess(exit)) return exit.value;
  throw Cause.squash(exit.cause);
}
