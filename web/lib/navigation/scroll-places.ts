import type { Kept } from "./kept-state";
import type { Router } from "./router-context";

const PLACES = "scroll places";
/** How long to wait for the page to be as long again as it was. */
const PATIENCE = 3000;
const INPUTS = ["wheel", "pointerdown", "keydown"] as const;

const scrolledParts = () =>
  [...document.querySelectorAll("[data-slot=app-main] [data-slot=scroll-area-viewport]")] as HTMLElement[];

/** Remembers how far the page is scrolled whenever the member opens another one. Returns a function that stops it. */
export function keepPlaces(router: Router): () => void {
  let { kept } = router.state();
  return router.subscribe(() => {
    const next = router.state().kept;
    if (next === kept) return;
    // The page that the member leaves is still on the screen.
    const places = scrolledParts().map(({ scrollTop }) => scrollTop);
    kept.set(PLACES, places);
    kept = next;
  });
}

/** Scrolls the page to where the member left it, as soon as it is long enough, unless the member acts first. */
export function returnToPlaces(kept: Kept): (() => void) | undefined {
  const places = kept.get(PLACES) as number[] | undefined;
  if (!places) return undefined;
  const latest = performance.now() + PATIENCE;
  let frame = 0;
  const scroll = () => {
    const parts = scrolledParts();
    for (const [index, place] of places.entries()) {
      if (parts[index] && Math.abs(parts[index].scrollTop - place) > 1) parts[index].scrollTop = place;
    }
    const isThere = places.every((place, index) => Math.abs((parts[index]?.scrollTop ?? 0) - place) <= 1);
    if (!isThere && performance.now() < latest) frame = requestAnimationFrame(scroll);
  };
  const stop = () => {
    cancelAnimationFrame(frame);
    for (const type of INPUTS) removeEventListener(type, stop, true);
  };
  for (const type of INPUTS) addEventListener(type, stop, true);
  scroll();
  return stop;
}
