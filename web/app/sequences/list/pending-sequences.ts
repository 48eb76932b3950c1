import type { Id } from "@velto/backend/convex/_generated/dataModel";
import { useEffect, useSyncExternalStore } from "react";

export interface PendingSequence {
  key: string;
  name: string;
  orgId: Id<"organizations">;
  /** Once the backend has answered. */
  serverId?: string;
  failed?: boolean;
}

let entries: readonly PendingSequence[] = [];
const listeners = new Set<() => void>();

function set(next: readonly PendingSequence[]): void {
  entries = next;
  for (const listener of listeners) listener();
}

const change = (key: string, fields: Partial<PendingSequence>) =>
  set(entries.map((entry) => (entry.key === key ? { ...entry, ...fields } : entry)));

const subscribe = (listener: () => void) => {
  listeners.add(listener);
  return () => void listeners.delete(listener);
};

/** Sequences that are being made, the newest first. They stay while their screen is left and opened again. */
export const pendingSequences = {
  add: (entry: PendingSequence) => set([entry, ...entries.filter(({ key }) => key !== entry.key)]),
  fail: (key: string) => change(key, { failed: true }),
  reconcile: (key: string, serverId: string) => change(key, { serverId }),
  /** The organisation's entries that its list doesn't hold yet. */
  useRows(rows: readonly { _id: string }[], orgId: string): PendingSequence[] {
    const current = useSyncExternalStore(subscribe, () => entries);
    const isListed = ({ serverId }: PendingSequence) => rows.some(({ _id }) => _id === serverId);
    useEffect(() => {
      if (entries.some(isListed)) set(entries.filter((entry) => !isListed(entry)));
    });
    return current.filter((entry) => entry.orgId === orgId && !isListed(entry));
  },
};
