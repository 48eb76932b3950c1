import { Cause, Context, Effect, Layer, Option, SubscriptionRef } from "effect";
import type { VoiceError, VoiceIssue } from "./errors";
import { initialVoiceSnapshot, type VoiceSnapshot } from "./snapshot";

export type SnapshotRef = SubscriptionRef.SubscriptionRef<VoiceSnapshot>;

/** Changes the snapshot in one step. */
export const change = (
  ref: SnapshotRef,
  changes: Partial<VoiceSnapshot> | ((snapshot: VoiceSnapshot) => Partial<VoiceSnapshot>),
): Effect.Effect<void> =>
  SubscriptionRef.update(ref, (snapshot) => ({
    ...snapshot,
    ...(typeof changes === "function" ? changes(snapshot) : changes),
  }));

export class VoiceState extends Context.Service<
  VoiceState,
  {
    readonly ref: SnapshotRef;
    /** Turns a failure into an issue for the member; a mere cancellation gives nothing. */
    readonly report: (failure: Cause.Cause<VoiceError>) => Effect.Effect<VoiceIssue | undefined>;
  }
>()("@velto/voice/VoiceState") {
  static readonly layer = Layer.effect(
    VoiceState,
    Effect.map(SubscriptionRef.make(initialVoiceSnapshot), (ref) => ({
      ref,
      report: Effect.fn("VoiceState.report")((failure: Cause.Cause<VoiceError>) =>
        SubscriptionRef.modifySome(ref, (snapshot) => {
          if (Cause.hasInterruptsOnly(failure)) return [undefined, Option.none()];
          const issue = issueOf(failure);
          const latest = snapshot.latestIssue;
          if (latest && isSameIssue(latest, issue)) return [latest, Option.none()];
          if (issue.kind === "unexpected") console.error("[voice]", describeFailure(failure));
          return [issue, Option.some({ ...snapshot, latestIssue: issue })];
        }),
      ),
    })),
  );
}

export function issueOf(failure: Cause.Cause<VoiceError>): VoiceIssue {
  const expected = Option.getOrUndefined(Cause.findErrorOption(failure));
  return expected && !Cause.hasDies(failure)
    ? { kind: "expected", error: expected }
    : { kind: "unexpected", cause: failure };
}

/** The sentence that the member reads about an issue. */
export const sentenceOf = (issue: VoiceIssue): string =>
  issue.kind === "expected" ? issue.error.message : describeFailure(issue.cause);

function isSameIssue(one: VoiceIssue, other: VoiceIssue): boolean {
  if (one.kind === "expected") return other.kind === "expected" && one.error === other.error;
  return other.kind === "unexpected" && one.cause === other.cause;
}

const TOKEN = /\b[\w-]{10,}\.[\w-]{10,}\.[\w-]*/g;

/** For the page's console. The telephone service's errors may contain the access token. */
export const describeFailure = (failure: Cause.Cause<unknown>): string =>
  Cause.pretty(failure).replace(TOKEN, "[token]");

/** Removes the latest issue if it is this one, because the failed action is being tried again. */
export const withoutIssue = (snapshot: VoiceSnapshot, issue: VoiceIssue | null): VoiceIssue | null =>
  snapshot.latestIssue === issue ? null : snapshot.latestIssue;
