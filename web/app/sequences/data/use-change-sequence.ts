import { api } from "@velto/backend/convex/_generated/api";
import type { SequenceChange } from "@velto/sequences/outbound-sequences";
import { useSave } from "@/lib/data/use-save";
import { showSequenceChange } from "./show-sequence-change";

/** What an edit is about: an older one is never offered again after a newer one. */
function subjectOf(change: SequenceChange): string {
  if (change.type === "addStep") return `${change.step.id}:add`;
  const field = change.type === "editEmail" ? (change.subject === undefined ? "body" : "subject") : change.type;
  return `${change.stepId}:${field}`;
}

/**
 * Sends the edits of one sequence, each by itself and at once; promises whether it was stored. `shown` is what stood there
 * before.
 */
export type ChangeSequence = (change: SequenceChange, shown?: object) => Promise<boolean>;

export function useChangeSequence(sequenceId: string): ChangeSequence {
  const save = useSave(api.outboundSequences.change, {
    title: "Couldn't Save Sequence",
    advice: "Your change can be retried.",
    show: showSequenceChange,
    retry: ({ change }) => subjectOf(change),
  });
  return async (change, shown) => (await save({ sequenceId, change }, shown)) !== undefined;
}
