import { useEffect, useSyncExternalStore } from "react";

interface PendingEntry {
  key: string;
  /** The stored row, once the backend has made it. */
  serverId?: string;
}

/**
 * Entries that were ordered but aren't in their live list yet, newest first. They stay when the screen that ordered
 * them closes, and go as soon as a list has the stored row.
 */
export function createPendingEntries<Entry extends PendingEntry>() {
  let entries: readonly Entry[] = [];
  const listeners = new Set<() => void>();
  const replace = (next: readonly Entry[]) => {
    entries = next;
    for (const listener of listeners) listener();
  };
  const subscribe = (listener: () => void) => {
    listeners.add(listener);
    return () => void listeners.delete(listener);
  };
  const without = (keys: readonly string[]) => entries.filter(({ key }) => !keys.includes(key));
  const remove = (keys: readonly string[]) => {
    const rest = without(keys);
    if (rest.length < entries.length) replace(rest);
  };
  return {
    /** An entry replaces an earlier one with the same key. */
    add: (added: readonly Entry[]) => replace([...added, ...without(added.map(({ key }) => key))]),
    change: (key: string, fields: Partial<Entry>) =>
      replace(entries.map((entry) => (entry.key === key ? { ...entry, ...fields } : entry))),
    remove,
    /** The entries that aren't among the live rows. */
    useWaiting(rows: readonly { _id: string }[]): Entry[] {
      const current = useSyncExternalStore(subscribe, () => entries);
      const arrived = current.filter(({ serverId }) => rows.some(({ _id }) => _id === serverId));
      useEffect(() => remove(arrived.map(({ key }) => key)));
      return current.filter((entry) => !arrived.includes(entry));
    },
  };
}
