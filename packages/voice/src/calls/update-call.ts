/*
 * Adds, patches or removes one call in the shared snapshot. Each function copies the calls map
 * instead of mutating it, so earlier snapshots stay as they were.
 */
import { Option, SubscriptionRef } from "effect";
import type { SnapshotCall } from "../state/snapshot";
import { change, type SnapshotRef } from "../state/voice-state";

/** Publishes real changes only: each snapshot travels to every window. */
export const updateCall = (ref: SnapshotRef, id: string, changes: Partial<SnapshotCall>) =>
  SubscriptionRef.updateSome(ref, (snapshot) => {
    const call = snapshot.calls[id];
    const keys = Object.keys(changes) as (keyof SnapshotCall)[];
    // An unknown id is skipped, so a late update can't bring back a removed call. Values are
    // compared by identity: { status: "open" } on an open call publishes nothing.
    if (!call || keys.every((key) => call[key] === changes[key])) return Option.none();
    return Option.some({ ...snapshot, calls: { ...snapshot.calls, [id]: { ...call, ...changes } } });
  });

export const addCall = (ref: SnapshotRef, call: SnapshotCall) =>
  change(ref, ({ calls }) => ({ calls: { ...calls, [call.id]: call } }));

/** Removing the active call makes no other call active. */
export const removeCall = (ref: SnapshotRef, id: string) =>
  change(ref, ({ calls: { [id]: _ended, ...calls }, activeCallId }) => ({
    calls,
    activeCallId: activeCallId === id ? null : activeCallId,
  }));
