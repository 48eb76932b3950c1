import { Effect, type Scope, SubscriptionRef } from "effect";
import { TestClock } from "effect/testing";
import { voiceLayer } from "../client/voice-runtime";
import { Voice } from "../services/voice";
import type { VoiceSnapshot } from "../state/snapshot";
import { type FakePhone, fakePhone } from "./fake-phone";

interface Scene {
  voice: Voice["Service"];
  phone: FakePhone;
  now: () => VoiceSnapshot;
  /** The sentence of the latest issue. */
  issue: () => string | undefined;
}

/** Lets everything happen that needs no time. */
export const settle = Effect.gen(function* () {
  for (let turn = 0; turn < 50; turn += 1) yield* Effect.promise(() => Promise.resolve());
  yield* TestClock.adjust("0 millis");
  for (let turn = 0; turn < 50; turn += 1) yield* Effect.promise(() => Promise.resolve());
});

export const pass = (time: Parameters<typeof TestClock.adjust>[0]) =>
  Effect.andThen(Effect.andThen(settle, TestClock.adjust(time)), settle);

/** The whole runtime on a fake telephone, with a clock that the test moves. */
export function play(
  act: (scene: Scene) => Effect.Effect<unknown, unknown, Scope.Scope>,
  prepare: (phone: FakePhone) => void = () => undefined,
): Promise<void> {
  const { phone, layers } = fakePhone();
  prepare(phone);
  const run = Effect.gen(function* () {
    const voice = yield* Voice;
    const now = () => SubscriptionRef.getUnsafe(voice.state);
    const issue = () => {
      const latest = now().latestIssue;
      return latest?.kind === "expected" ? latest.error.message : latest?.kind;
    };
    yield* settle;
    yield* act({ voice, phone, now, issue });
  });
  return Effect.runPromise(
    run.pipe(Effect.scoped, Effect.provide(voiceLayer(layers)), Effect.provide(TestClock.layer())),
  );
}
