import { Effect, type Scope } from "effect";
import { listenTo, type PhoneCall } from "../devices/surface";

interface Levels {
  readonly input: number;
  readonly output: number;
}

/** How loud each call is now. Screens read it many times a second, so it isn't part of the snapshot. */
export function makeLevels() {
  const levels = new Map<string, Levels>();
  return {
    of: (callId: string): Levels => levels.get(callId) ?? { input: 0, output: 0 },
    meter: (callId: string, call: PhoneCall): Effect.Effect<void, never, Scope.Scope> =>
      Effect.asVoid(
        Effect.acquireRelease(
          Effect.sync(() =>
            listenTo(call, {
              volume: (input, output) => levels.set(callId, { input: share(input), output: share(output) }),
            }),
          ),
          (off) =>
            Effect.sync(() => {
              off();
              levels.delete(callId);
            }),
        ),
      ),
  };
}

const share = (level: number) => (Number.isFinite(level) ? Math.min(1, Math.max(0, level)) : 0);
