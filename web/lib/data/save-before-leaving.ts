import { hasFilledDialog } from "@velto/ui/hooks/use-typed-guard";
import { desktop } from "../desktop";
import { convex } from "./backend-client";

const LONGEST = 3000;
const LOOK_EVERY = 20;

const holds = new Set<() => boolean>();

/** For work that takes several requests: while `isBusy` returns true, the page doesn't close. */
export function delayLeaving(isBusy: () => boolean): () => void {
  holds.add(isBusy);
  return () => void holds.delete(isBusy);
}

const isBusy = () => convex.connectionState().hasInflightRequests || [...holds].some((hold) => hold());

/** Some fields save when they lose the focus. */
function leaveField(): void {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
}

/**
 * Run before the window or the session ends: completes when everything that was typed is stored, and fails when that
 * isn't possible.
 */
export async function waitForSaves(): Promise<void> {
  leaveField();
  const end = performance.now() + LONGEST;
  do await new Promise((later) => setTimeout(later, LOOK_EVERY));
  while (isBusy() && performance.now() < end);
  if (isBusy()) throw new Error("Your last changes aren't saved yet. Check your connection and try again.");
  if (hasFilledDialog()) throw new Error("Your last changes aren't saved yet. Save or close the dialog first.");
}

let sessionHolds = 0;

/** For things such as a call, which survive a reload of the page but end with the session. */
export function holdSession(): () => void {
  sessionHolds += 1;
  return () => void (sessionHolds -= 1);
}

/** Also waits for calls. For when the member signs out or changes the organisation. */
export async function waitForSavesAndCalls(): Promise<void> {
  if (sessionHolds > 0) throw new Error("You're on a call, and it would end.");
  await waitForSaves();
}

/** The desktop program asks for this before it closes the page, and before a reload that unsaved changes hold up. */
export function saveBeforeLeaving(): () => void {
  const holdBack = (event: BeforeUnloadEvent) => {
    leaveField();
    if (isBusy() || hasFilledDialog()) event.preventDefault();
  };
  window.addEventListener("beforeunload", holdBack);
  const stop = desktop.onLeaving(waitForSaves);
  return () => {
    window.removeEventListener("beforeunload", holdBack);
    stop();
  };
}
