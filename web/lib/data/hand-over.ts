import { convex } from "./backend-client";

const LONGEST = 3000;
const LOOK_EVERY = 20;

const holds = new Set<() => boolean>();

/** For work that goes to the backend in several requests: while `isBusy` says so, the page isn't done. */
export function holdPage(isBusy: () => boolean): () => void {
  holds.add(isBusy);
  return () => void holds.delete(isBusy);
}

const isBusy = () => convex.connectionState().hasInflightRequests || [...holds].some((hold) => hold());

/** Before the window or the session goes: completes when what was typed last is stored, or after a few seconds. */
export async function handOver(): Promise<void> {
  // Some fields save when they are left.
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
  const end = performance.now() + LONGEST;
  do await new Promise((later) => setTimeout(later, LOOK_EVERY));
  while (isBusy() && performance.now() < end);
}
