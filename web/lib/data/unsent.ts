import { api } from "@velto/backend/convex/_generated/api";
import { useMemo, useSyncExternalStore } from "react";
import { cachedResult } from "./query-client";

const listeners = new Set<() => void>();
const subscribe = (listener: () => void) => {
  listeners.add(listener);
  return () => void listeners.delete(listener);
};

const keyOf = (subject: string) => `unsent:${cachedResult(api.organizationMemberships.getSelf, {})?._id}:${subject}`;

function keep(key: string, text: string | undefined): void {
  if (text === undefined) localStorage.removeItem(key);
  else localStorage.setItem(key, text);
  for (const listener of listeners) listener();
}

/** As `useUnsent`, for what no component shows as its state. */
export function readUnsent<Value>(subject: string): Value | undefined {
  const text = localStorage.getItem(keyOf(subject));
  return text === null ? undefined : (JSON.parse(text) as Value);
}

export const keepUnsent = (subject: string, value: object | undefined): void =>
  keep(keyOf(subject), value && JSON.stringify(value));

/**
 * State for what somebody writes and hasn't sent yet. It is kept under what it is meant for (`task:ID`), beyond its
 * screen, a reload and the end of the program, for this member alone. Once it is `empty` again, nothing is kept.
 */
export function useUnsent<Value>(subject: string, empty: Value) {
  const key = keyOf(subject);
  const text = useSyncExternalStore(subscribe, () => localStorage.getItem(key));
  const nothing = JSON.stringify(empty);
  const read = (kept: string | null) => JSON.parse(kept ?? nothing) as Value;
  // The same value as long as nothing changes.
  const value = useMemo(() => JSON.parse(text ?? nothing) as Value, [text, nothing]);
  const setValue = (next: Value | ((current: Value) => Value)) => {
    const changed = JSON.stringify(next instanceof Function ? next(read(localStorage.getItem(key))) : next);
    keep(key, changed === nothing ? undefined : changed);
  };
  return [value, setValue] as const;
}

/** What somebody went on writing while the text was on its way. */
export const withoutSent = (sent: string) => (current: string) =>
  current.startsWith(sent) ? current.slice(sent.length) : current;
