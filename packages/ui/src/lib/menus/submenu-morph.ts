import { GEOMETRY_ANIMATION, getAnchoredEdges, type MenuPopupSnapshot } from "./get-menu-popup-snapshot";
import { prefersStillness } from "../browser/prefers-stillness";

/** A slot that changes without drawing anything again. */
export type Holder<T> = { current: T | null };

/** A frozen copy on screen, and the card that will take its place. */
export type SubmenuHandoff = { owner: HTMLElement; snapshot: MenuPopupSnapshot };

const DURATION = 180;
const EASING = "cubic-bezier(0.2, 0, 0, 1)";

/** A card whose place never gets known is shown as it is rather than never. */
const PATIENCE = 200;

function showSurface({ surface, motion, capturedAt, scrollLeft, scrollTop }: MenuPopupSnapshot) {
  document.body.append(surface);
  if (motion && surface.getAnimations().length === 0) {
    const animation = surface.animate(motion.keyframes, motion.timing);
    animation.currentTime = motion.currentTime + performance.now() - capturedAt;
  }
  const rows = surface.querySelector(":scope > [data-menu-viewport]");
  rows?.scrollTo({ left: scrollLeft, top: scrollTop, behavior: "instant" });
}

function createPreviousRows({ content, contentTop, contentWidth, opacity }: MenuPopupSnapshot): HTMLElement {
  const rows = content.cloneNode(true) as HTMLElement;
  for (const name of ["data-current", "data-starting-style", "data-ending-style"]) rows.removeAttribute(name);
  for (const element of [rows, ...rows.querySelectorAll("[id]")]) element.removeAttribute("id");
  rows.setAttribute("data-previous", "");
  rows.setAttribute("aria-hidden", "true");
  rows.inert = true;
  rows.style.opacity = "";
  rows.style.width = `${contentWidth}px`;
  rows.style.top = `${contentTop}px`;
  rows.style.setProperty("--submenu-previous-opacity", opacity);
  return rows;
}

/** Lets the card glide from where the old one stands to its own place. */
function glide(card: HTMLElement, surface: HTMLElement, width: string, height: string): Animation {
  card.style.setProperty("--submenu-to-width", width);
  card.style.setProperty("--submenu-to-height", height);
  card.setAttribute("data-submenu-animating", "");
  const to = card.getBoundingClientRect();
  const from = surface.getBoundingClientRect();
  const anchored = getAnchoredEdges(card);
  const left = to.left + (anchored.right ? to.width - from.width : 0);
  const top = to.top + (anchored.bottom ? to.height - from.height : 0);
  card.style.setProperty("--submenu-to-x", `${to.left}px`);
  card.style.setProperty("--submenu-to-y", `${to.top}px`);
  return card.animate(
    [
      {
        width: `${from.width}px`,
        height: `${from.height}px`,
        transform: `translate(${from.left - left}px, ${from.top - top}px)`,
      },
      { width, height, transform: "translate(0px, 0px)" },
    ],
    { id: GEOMETRY_ANIMATION, duration: DURATION, easing: EASING, fill: "both" },
  );
}

/**
 * Turns the card of a closed submenu into the one that `viewport` belongs to. The old look stays on screen until the
 * new card knows its place. Returns what ends the change at once and cleans up.
 */
export function morphSubmenu(
  viewport: HTMLElement,
  from: MenuPopupSnapshot,
  handoff: Holder<SubmenuHandoff> | null,
): (() => void) | undefined {
  const card = viewport.closest<HTMLElement>('[role="menu"]');
  const positioner = viewport.closest<HTMLElement>("[data-menu-positioner]");
  if (!card || !positioner) return undefined;

  const hideOldCard = () => {
    if (from.popup !== card) from.popup.setAttribute("data-submenu-replaced", "");
  };
  const content = viewport.querySelector<HTMLElement>(":scope > [data-current]");
  if (!content || prefersStillness()) {
    card.setAttribute("data-submenu-ready", "");
    hideOldCard();
    return undefined;
  }

  card.removeAttribute("data-submenu-ready");
  showSurface(from);
  if (handoff) handoff.current = { owner: card, snapshot: from };
  hideOldCard();
  const previousRows = createPreviousRows(from);
  viewport.append(previousRows);
  viewport.setAttribute("data-submenu-transitioning", "");
  content.setAttribute("data-starting-style", "");
  const contentWidth = content.style.width;

  let disposed = false;
  let frame = 0;
  let animation: Animation | undefined;

  /** A copy handed on to a newer card is that card's to remove. */
  const releaseSurface = () => {
    if (handoff?.current && handoff.current.owner !== card) return;
    from.surface.remove();
    if (handoff) handoff.current = null;
  };

  const finish = () => {
    previousRows.remove();
    content.style.width = contentWidth;
    content.removeAttribute("data-starting-style");
    viewport.removeAttribute("data-submenu-transitioning");
    card.removeAttribute("data-submenu-animating");
    for (const name of ["width", "height", "x", "y"]) card.style.removeProperty(`--submenu-to-${name}`);
  };

  const stopWaiting = () => {
    cancelAnimationFrame(frame);
    clearTimeout(patience);
    placement.disconnect();
  };

  const prepare = () => {
    frame = 0;
    const style = getComputedStyle(positioner);
    const width = style.getPropertyValue("--positioner-width");
    const height = style.getPropertyValue("--positioner-height");
    if (style.opacity === "0" || !(Number.parseFloat(width) > 0) || !(Number.parseFloat(height) > 0)) return;
    stopWaiting();
    // Rows keep their width while the card changes, or they would be laid out again in every frame.
    content.style.width = `${content.getBoundingClientRect().width}px`;
    animation = glide(card, from.surface, width, height);
    card.setAttribute("data-submenu-ready", "");
    releaseSurface();
    content.removeAttribute("data-starting-style");
    previousRows.setAttribute("data-ending-style", "");
    const done = () => {
      if (disposed) return;
      finish();
      animation?.cancel();
    };
    animation.finished.then(done, () => undefined);
  };

  const schedulePreparation = () => {
    frame ||= requestAnimationFrame(prepare);
  };

  const placement = new MutationObserver(schedulePreparation);
  placement.observe(positioner, { attributes: true, attributeFilter: ["style", "data-side"] });
  const patience = setTimeout(() => {
    // On a busy machine no frame may have come by now, though the place is known.
    prepare();
    if (animation) return;
    stopWaiting();
    card.setAttribute("data-submenu-ready", "");
    releaseSurface();
    finish();
  }, PATIENCE);
  schedulePreparation();

  return () => {
    disposed = true;
    stopWaiting();
    animation?.cancel();
    releaseSurface();
    finish();
  };
}
