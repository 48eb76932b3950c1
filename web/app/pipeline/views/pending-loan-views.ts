import { useEffect, useSyncExternalStore } from "react";
import type { SavedLoanView } from "./saved-views";

interface PendingLoanView {
  key: string;
  /** The view as it will be stored. */
  row: Omit<SavedLoanView, "_id">;
  teamIdentifier?: string;
  /** Known once the backend has answered. */
  serverId?: string;
}

const NONE: readonly PendingLoanView[] = [];
let entries = NONE;
const listeners = new Set<() => void>();

function replace(next: readonly PendingLoanView[]): void {
  entries = next;
  for (const listener of listeners) listener();
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** Views that are being saved: lists show them until the backend's own rows arrive. Newest first. */
export const pendingLoanViews = {
  add: (entry: PendingLoanView) => replace([entry, ...entries]),
  reconcile: (key: string, serverId: string) =>
    replace(entries.map((entry) => (entry.key === key ? { ...entry, serverId } : entry))),
  remove: (key: string) => replace(entries.filter((entry) => entry.key !== key)),
  /** The entries that are not among the rows which a screen already has from the backend. */
  useRows: function useRows(rows: readonly { _id: string }[]): PendingLoanView[] {
    const current = useSyncExternalStore(
      subscribe,
      () => entries,
      () => NONE,
    );
    const arrived = (entry: PendingLoanView) => rows.some(({ _id }) => _id === entry.serverId);
    const hasArrived = current.some(arrived);
    useEffect(() => {
      if (hasArrived) replace(entries.filter((entry) => !rows.some(({ _id }) => _id === entry.serverId)));
    }, [hasArrived, rows]);
    return current.filter((entry) => !arrived(entry));
  },
};
