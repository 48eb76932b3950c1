import { hasFilledDialog } from "@velto/ui/hooks/use-typed-guard";
import { desktop } from "../desktop";
import { convex } from "./backend-client";

const LONGEST = 3000;
const LOOK_EVERY = 20;

const holds = new Set<() => boolean>();

/** For work that goes to the backend in several requests: while `isBusy` says so, the page isn't done. */
export function delayLeaving(isBusy: () => boolean): () => void {
  holds.add(isBusy);
  return () => void holds.delete(isBusy);
}

const isBusy = () => convex.connectionState().hasInflightRequests || [...holds].some((hold) => hold());

/** Some fields save when they are left. */
function leaveField(): void {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
}

/** Before the window or the session goes: completes when what was typed last is stored, and fails when it can't be. */
export async function waitForSaves(): Promise<void> {
  leaveField();
  const end = performance.now() + LONGEST;
  do await new Promise((later) => setTimeout(later, LOOK_EVERY));
  while (isBusy() && performance.now() < end);
  if (isBusy()) throw new Error("Your last changes aren't saved yet. Check your connection and try again.");
  if (hasFilledDialog()) throw new Error("Your last changes aren't saved yet. Save or close the dialog first.");
}

let sessionHolds = 0;

/** For what goes on while the page is loaded anew, but ends with the session: a call. */
export function holdSession(): () => void {
  sessionHolds += 1;
  return () => void (sessionHolds -= 1);
}

/** The same before the member leaves their session, or their organisation. */
export async function waitForSavesAndCalls(): Promise<void> {
  if (sessionHolds > 0) throw new Error("You're on a call, and it would end.");
  await waitForSaves();
}

/** The desktop program asks for the last words before it closes the page, and also before a reload that they hold back. */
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
