import { Context, Effect, Exit, Fiber, Layer } from "effect";
import { TokenManager } from "../auth/token-manager";
import { listenTo, type PreflightReport } from "../devices/surface";
import { VoiceSdk } from "../devices/voice-sdk";
import { PreflightError } from "../state/errors";
import type { VoiceSnapshot } from "../state/snapshot";
import { change, VoiceState } from "../state/voice-state";

const failed = (message: string) => (cause: unknown) =>
  new PreflightError({ message, ...(cause !== undefined && { cause }) });

/** The connection test. */
export class Preflight extends Context.Service<
  Preflight,
  {
    /** Starts a test unless one runs. */
    readonly run: () => Effect.Effect<void>;
    readonly cancel: () => Effect.Effect<void>;
  }
>()("@velto/voice/Preflight") {
  static readonly layer = Layer.effect(
    Preflight,
    Effect.gen(function* () {
      const { ref, report } = yield* VoiceState;
      const sdk = yield* VoiceSdk;
      const tokens = yield* TokenManager;
      const scope = yield* Effect.scope;
      let current: Fiber.Fiber<unknown, unknown> | undefined;

      const test = Effect.gen(function* () {
        const { token } = yield* Effect.mapError(
          tokens.getPreflightToken(),
          failed("Unable to authorize Rididarazo. Try again."),
        );
        const running = yield* Effect.acquireRelease(sdk.runPreflight(token), (started) =>
          Effect.ignoreCause(Effect.sync(() => started.stop())),
        );
        const { callQuality, warnings } = yield* Effect.callback<PreflightReport, PreflightError>((resume) => {
          const message = "Rididarazo could not complete. Check your microphone and connection, then try again.";
          return Effect.sync(
            listenTo(running, {
              completed: (result) => resume(Effect.succeed(result)),
              failed: (cause) => resume(Effect.fail(failed(message)(cause))),
            }),
          );
        });
        yield* change(ref, {
          preflight: "passed",
          preflightReport: { ...(callQuality && { quality: callQuality }), warnings: warnings.length },
        });
      }).pipe(
        Effect.scoped,
        Effect.timeoutOrElse({
          duration: "60 seconds",
          orElse: () => Effect.fail(failed("Rididarazo timed out. Check your connection and try again.")(undefined)),
        }),
        Effect.onExit((ended) =>
          Effect.gen(function* () {
            const issue = Exit.isFailure(ended) ? yield* report(ended.cause) : undefined;
            current = undefined;
            if (Exit.isFailure(ended)) yield* change(ref, { preflight: issue ? "failed" : "idle" });
          }),
        ),
      );

      return {
        run: Effect.fn("Preflight.run")(function* () {
          if (current) return;
          yield* change(ref, (snapshot) => ({
            latestIssue: isPreflightIssue(snapshot) ? null : snapshot.latestIssue,
            preflight: "running",
            preflightReport: null,
          }));
          current = yield* Effect.forkIn(test, scope);
        }, Effect.uninterruptible),
        cancel: Effect.fn("Preflight.cancel")(() =>
          Effect.suspend(() => (current ? Fiber.interrupt(current) : Effect.void)),
        ),
      };
    }),
  );
}

const isPreflightIssue = ({ latestIssue }: VoiceSnapshot) =>
  latestIssue?.kind === "expected" && latestIssue.error instanceof PreflightError;
