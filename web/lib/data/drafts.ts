import { api } from "@velto/backend/convex/_generated/api";
import { useMemo, useSyncExternalStore } from "react";
import { cachedResult } from "./query-client";

const listeners = new Set<() => void>();
const subscribe = (listener: () => void) => {
  listeners.add(listener);
  return () => void listeners.delete(listener);
};

const keyOf = (subject: string) => `unsent:${cachedResult(api.organizationMemberships.getSelf, {})?._id}:${subject}`;

/** Drafts for which the browser had no room. They last as long as the window. */
const withoutRoom = new Map<string, string>();
const read = (key: string): string | null => withoutRoom.get(key) ?? localStorage.getItem(key);

function keep(key: string, text: string | undefined): void {
  withoutRoom.delete(key);
  try {
    if (text === undefined) localStorage.removeItem(key);
    else localStorage.setItem(key, text);
  } catch {
    withoutRoom.set(key, text!);
  }
  for (const listener of listeners) listener();
}

/**
 * Like `useUnsent`, for texts that aren't a component's state. The draft stays this member's, even if another member
 * has signed in since.
 */
export function storeDraft(subject: string) {
  const key = keyOf(subject);
  return { key, set: (value: object | undefined) => keep(key, value && JSON.stringify(value)) };
}

/** This member's drafts whose subjects begin with `subjects`, in order. */
export function storedDrafts(subjects: string) {
  const keys = Object.keys(localStorage).filter((key) => key.startsWith(keyOf(subjects)));
  return keys.toSorted().map((key) => ({
    key,
    value: JSON.parse(localStorage.getItem(key)!) as unknown,
    forget: () => keep(key, undefined),
  }));
}

const DRAWN = "drawn:";

interface Drawn {
  at: number;
  value: object;
}

/**
 * In letters. The browser has room for about five million, and texts that members type need it more than old drawings
 * do.
 */
const MOST_DRAWN = 2_000_000;

/** Removes the oldest drawings. The latest one stays, however large it is. */
function leaveRoom(): void {
  const keys = Object.keys(localStorage).filter((key) => key.startsWith(DRAWN));
  const all = keys.map((key) => ({ key, text: localStorage.getItem(key)! }));
  let size = all.reduce((sum, { text }) => sum + text.length, 0);
  if (size <= MOST_DRAWN) return;
  const timed = all.map(({ key, text }) => ({ key, length: text.length, at: (JSON.parse(text) as Drawn).at }));
  for (const { key, length } of timed.toSorted((a, b) => a.at - b.at).slice(0, -1)) {
    if (size <= MOST_DRAWN) return;
    localStorage.removeItem(key);
    size -= length;
  }
}

/** Like `useUnsent`, for drawings, which aren't a component's state. */
export function readDrawn<Value extends object>(subject: string): Value | undefined {
  const text = read(DRAWN + keyOf(subject));
  return text === null ? undefined : ((JSON.parse(text) as Drawn).value as Value);
}

export function keepDrawn(subject: string, value: object | undefined): void {
  keep(DRAWN + keyOf(subject), value && JSON.stringify({ at: Date.now(), value } satisfies Drawn));
  leaveRoom();
}

/**
 * State for what a member writes and hasn't sent yet. It is kept under its subject (`task:ID`) when the screen closes,
 * the page reloads or the program ends, for this member only. An `empty` value removes it.
 */
export function useDraft<Value>(subject: string, empty: Value) {
  const key = keyOf(subject);
  const text = useSyncExternalStore(subscribe, () => read(key));
  const nothing = JSON.stringify(empty);
  const parse = (kept: string | null) => JSON.parse(kept ?? nothing) as Value;
  // The same value as long as nothing changes.
  const value = useMemo(() => JSON.parse(text ?? nothing) as Value, [text, nothing]);
  const setValue = (next: Value | ((current: Value) => Value)) => {
    const changed = JSON.stringify(next instanceof Function ? next(parse(read(key))) : next);
    keep(key, changed === nothing ? undefined : changed);
  };
  return [value, setValue] as const;
}

/** What the member has typed after the text was sent. */
export const withoutSent = (sent: string) => (current: string) =>
  current.startsWith(sent) ? current.slice(sent.length) : current;
