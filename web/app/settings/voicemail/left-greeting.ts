import { toastManager } from "@velto/ui/components/toast";
import { useSyncExternalStore } from "react";

// A greeting whose page was left while its member spoke. It waits on that page until the window closes.

interface LeftGreeting {
  membershipId: string;
  recording: Blob;
}

const NOTICE = "left-greeting";

let left: LeftGreeting | undefined;
const listeners = new Set<() => void>();
const subscribe = (listener: () => void) => {
  listeners.add(listener);
  return () => void listeners.delete(listener);
};

function change(next: LeftGreeting | undefined): void {
  left = next;
  for (const listener of listeners) listener();
}

export function keepLeftGreeting(greeting: LeftGreeting, returnToIt: () => void): void {
  change(greeting);
  const onClick = () => {
    toastManager.close(NOTICE);
    returnToIt();
  };
  toastManager.add({
    id: NOTICE,
    type: "warning",
    title: "Recording Stopped",
    description: "Your greeting isn't saved yet.",
    timeout: 0,
    actionProps: { children: "Open Voicemail", onClick },
  });
}

/** What the member has left, and how to be done with it. */
export function useLeftGreeting(membershipId: string): [Blob | undefined, () => void] {
  const greeting = useSyncExternalStore(subscribe, () => left);
  const forget = () => {
    toastManager.close(NOTICE);
    change(undefined);
  };
  return [greeting?.membershipId === membershipId ? greeting.recording : undefined, forget];
}
