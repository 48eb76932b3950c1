import { api } from "@velto/backend/convex/_generated/api";
import { useMemo, useSyncExternalStore } from "react";
import { cachedResult } from "./query-client";

const listeners = new Set<() => void>();
const subscribe = (listener: () => void) => {
  listeners.add(listener);
  return () => void listeners.delete(listener);
};

/**
 * State for what somebody writes and hasn't sent yet. It is kept under what it is meant for (`task:ID`), beyond its
 * screen, a reload and the end of the program, for this member alone. Once it is `empty` again, nothing is kept.
 */
export function useUnsent<Value>(subject: string, empty: Value) {
  const key = `unsent:${cachedResult(api.organizationMemberships.getSelf, {})?._id}:${subject}`;
  const text = useSyncExternalStore(subscribe, () => localStorage.getItem(key));
  const nothing = JSON.stringify(empty);
  const read = (kept: string | null) => JSON.parse(kept ?? nothing) as Value;
  // The same value as long as nothing changes.
  const value = useMemo(() => JSON.parse(text ?? nothing) as Value, [text, nothing]);
  const setValue = (next: Value | ((current: Value) => Value)) => {
    const changed = JSON.stringify(next instanceof Function ? next(read(localStorage.getItem(key))) : next);
    if (changed === nothing) localStorage.removeItem(key);
    else localStorage.setItem(key, changed);
    for (const listener of listeners) listener();
  };
  return [value, setValue] as const;
}

/** What somebody went on writing while the text was on its way. */
export const withoutSent = (sent: string) => (current: string) =>
  current.startsWith(sent) ? current.slice(sent.length) : current;
