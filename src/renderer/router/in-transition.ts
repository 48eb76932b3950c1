import { prefersStillness } from "@velto/ui/lib/browser/prefers-stillness";
import { flushSync } from "react-dom";

/** Changes the page so that elements of one name glide from their old place to the new one. */
export function inTransition(change: () => void): void {
  if (prefersStillness()) return change();
  // It is left out, and the page changed all the same, where the window is hidden or two elements share a name.
  document.startViewTransition(() => flushSync(change)).ready.catch(() => {});
}
