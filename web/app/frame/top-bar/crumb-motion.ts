import { prefersStillness } from "@velto/ui/lib/browser/prefers-stillness";
const CRUMB_SELECTOR = "[data-slot=breadcrumb-list] [data-slot=breadcrumb-item]";
const SEPARATOR_SELECTOR = "[data-slot=breadcrumb-separator]";
const LAYOUT_SELECTOR = `[data-top-bar-item], [data-slot=breadcrumb-item], ${SEPARATOR_SELECTOR}`;

const TIMING = { duration: 180, easing: "cubic-bezier(0.32, 0.72, 0, 1)", fill: "backwards" } as const;
const STAGGER = 40;

type Layout = Map<Element, DOMRect>;

const isCrumb = (item: Element) => item.matches(CRUMB_SELECTOR);

function measure(bar: HTMLElement): Layout {
  const items = [...bar.querySelectorAll(LAYOUT_SELECTOR)].map((item) => [item, item.getBoundingClientRect()] as const);
  return new Map(items.filter(([, { width, height }]) => width !== 0 || height !== 0));
}

/** How far an item moved, apart from what the item around it moved along with it. */
function ownOffset(item: Element, previous: Layout, next: Layout): { x: number; y: number } {
  const moved = (element: Element | null | undefined) => {
    const [from, to] = [element && previous.get(element), element && next.get(element)];
    return from && to ? { x: from.left - to.left, y: from.top - to.top } : { x: 0, y: 0 };
  };
  const own = moved(item);
  const parent = moved(item.parentElement?.closest(LAYOUT_SELECTOR));
  return { x: own.x - parent.x, y: own.y - parent.y };
}

/** New crumbs fade in one after another, each together with the separator before it; the others glide. */
function animateChange(previous: Layout, next: Layout, grown: boolean): Animation[] {
  const items = [...next.keys()];
  const added = grown ? items.filter((item) => isCrumb(item) && !previous.has(item)) : [];
  return items.flatMap((item, position) => {
    if (previous.has(item)) {
      const { x, y } = ownOffset(item, previous, next);
      return x === 0 && y === 0 ? [] : [item.animate({ translate: [`${x}px ${y}px`, "0 0"] }, TIMING)];
    }
    if (!isCrumb(item) && !item.matches(SEPARATOR_SELECTOR)) return [];
    const turn = added.findIndex((crumb) => items.indexOf(crumb) >= position);
    const delay = STAGGER * Math.max(0, turn);
    return [item.animate({ opacity: [0, 1], translate: ["0 4px", "0 0"] }, { ...TIMING, delay })];
  });
}

/** Changes of a style concern the layout only where crumbs are. */
const concernsCrumbs = ({ type, target }: MutationRecord) =>
  type !== "attributes" || isCrumb(target as Element) || (target as Element).querySelector(CRUMB_SELECTOR) !== null;

/** Animates the changes of a bar's breadcrumb trail, until the returned function is called. */
export function followCrumbs(bar: HTMLElement): () => void {
  const hasTrail = () => bar.querySelector("[data-slot=breadcrumb-list]") !== null;
  const countCrumbs = (layout: Layout) => [...layout.keys()].filter(isCrumb).length;
  let layout = measure(bar);
  let crumbs = countCrumbs(layout);
  let hadTrail = hasTrail();
  let running: Animation[] = [];
  const stopAnimations = () => {
    for (const animation of running) animation.cancel();
    running = [];
  };

  const mutations = new MutationObserver((changes) => {
    if (!changes.some(concernsCrumbs)) return;
    stopAnimations();
    const next = measure(bar);
    const count = countCrumbs(next);
    if (hadTrail && count !== crumbs && !prefersStillness()) running = animateChange(layout, next, count > crumbs);
    layout = next;
    crumbs = count;
    hadTrail ||= hasTrail();
  });
  mutations.observe(bar, {
    subtree: true,
    childList: true,
    characterData: true,
    attributes: true,
    attributeFilter: ["style", "hidden"],
  });

  // Whatever else moves the items must not look like a change of the trail later on.
  const remeasure = () => {
    if (!running.some(({ playState }) => playState === "running")) layout = measure(bar);
  };
  const resizes = new ResizeObserver(remeasure);
  resizes.observe(bar);
  bar.addEventListener("scroll", remeasure, { capture: true, passive: true });

  return () => {
    mutations.disconnect();
    resizes.disconnect();
    bar.removeEventListener("scroll", remeasure, { capture: true });
    stopAnimations();
  };
}
