import type { Id } from "@velto/backend/convex/_generated/dataModel";
import { createPendingEntries } from "@/lib/data/pending-entries";

export interface PendingSequence {
  key: string;
  name: string;
  orgId: Id<"organizations">;
  /** Once the backend has answered. */
  serverId?: string;
  failed?: boolean;
}

const entries = createPendingEntries<PendingSequence>();

/** Sequences that are being made. They stay while their screen is left and opened again. */
export const pendingSequences = {
  add: (entry: PendingSequence) => entries.add([entry]),
  fail: (key: string) => entries.change(key, { failed: true }),
  reconcile: (key: string, serverId: string) => entries.change(key, { serverId }),
  /** The organisation's entries that its list doesn't hold yet. */
  useRows: (rows: readonly { _id: string }[], orgId: string): PendingSequence[] =>
    entries.useWaiting(rows).filter((entry) => entry.orgId === orgId),
};
