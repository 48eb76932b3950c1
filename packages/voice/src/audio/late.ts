import { Effect } from "effect";

/**
 * Waits for a promise of the platform. If the wait is interrupted before the value comes, `abandon` releases that
 * value.
 */
export const orAbandon = <A>(start: () => Promise<A>, abandon: (value: A) => void): Effect.Effect<A, unknown> =>
  Effect.callback<A, unknown>((resume) => {
    let waiting = true;
    const settle = (then: () => void, late?: () => void) => (waiting ? then() : late?.());
    void (async () => start())().then(
      (value) =>
        settle(
          () => resume(Effect.succeed(value)),
          () => abandon(value),
        ),
      (error: unknown) => settle(() => resume(Effect.fail(error))),
    );
    return Effect.sync(() => {
      waiting = false;
    });
  });
