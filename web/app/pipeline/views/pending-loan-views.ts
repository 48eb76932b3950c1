import { createPendingEntries } from "@/lib/data/pending-entries";
import type { SavedLoanView } from "./saved-views";

interface PendingLoanView {
  key: string;
  /** The view as it will be stored. */
  row: Omit<SavedLoanView, "_id">;
  teamIdentifier?: string;
  /** Known once the backend has answered. */
  serverId?: string;
}

const entries = createPendingEntries<PendingLoanView>();

/** Views that are being saved: lists show them until the backend's own rows arrive. Newest first. */
export const pendingLoanViews = {
  add: (entry: PendingLoanView) => entries.add([entry]),
  reconcile: (key: string, serverId: string) => entries.change(key, { serverId }),
  remove: (key: string) => entries.remove([key]),
  /** The entries that are not among the rows which a screen already has from the backend. */
  useRows: (rows: readonly { _id: string }[]): PendingLoanView[] => entries.useWaiting(rows),
};
