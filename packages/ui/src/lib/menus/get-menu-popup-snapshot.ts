/** A card that was itself gliding when its picture was taken. */
export type SubmenuMotion = {
  keyframes: Keyframe[];
  timing: EffectTiming;
  /** Milliseconds into the movement. */
  currentTime: number;
  /** Where the movement ends. */
  left: string;
  top: string;
  width: string;
  height: string;
  /** Which edge the card is held by. */
  anchoredRight: boolean;
  anchoredBottom: boolean;
};

/** What an open submenu looks like at one moment. */
export type MenuPopupSnapshot = {
  /** High-resolution time; refreshed when the picture is handed on. */
  capturedAt: number;
  /** The live card. */
  popup: HTMLElement;
  /** Frozen copy of the card that stands by itself at the card's place. */
  surface: HTMLElement;
  /** Copy of the rows. */
  content: HTMLElement;
  contentTop: number;
  contentWidth: number;
  opacity: string;
  rect: DOMRect;
  scrollLeft: number;
  scrollTop: number;
  motion: SubmenuMotion | null;
};

export const GEOMETRY_ANIMATION = "submenu-geometry";

const findChild = (parent: Element, selector: string) => parent.querySelector<HTMLElement>(`:scope > ${selector}`);

/**
 * Whether a card keeps its right or bottom edge when it changes size. The menu writes these offsets inline; computed
 * ones are always lengths on a placed element, whichever edge holds it.
 */
export function getAnchoredEdges({ style }: HTMLElement): { right: boolean; bottom: boolean } {
  const holds = (offset: string) => style.position === "absolute" && offset !== "" && offset !== "auto";
  return { right: holds(style.right), bottom: holds(style.bottom) };
}

function getMotion(card: HTMLElement): SubmenuMotion | null {
  const animation = card.getAnimations().find(({ id }) => id === GEOMETRY_ANIMATION);
  if (!(animation?.effect instanceof KeyframeEffect)) return null;
  const edges = getAnchoredEdges(card);
  const read = (name: string) => card.style.getPropertyValue(`--submenu-to-${name}`);
  return {
    keyframes: animation.effect.getKeyframes() as Keyframe[],
    timing: animation.effect.getTiming(),
    currentTime: Number(animation.currentTime ?? 0),
    left: read("x"),
    top: read("y"),
    width: read("width"),
    height: read("height"),
    anchoredRight: edges.right,
    anchoredBottom: edges.bottom,
  };
}

function stripMarks(surface: HTMLElement) {
  for (const name of surface.getAttributeNames()) {
    if (name.startsWith("data-submenu-") || name === "data-starting-style" || name === "data-ending-style") {
      surface.removeAttribute(name);
    }
  }
  for (const element of [surface, ...surface.querySelectorAll("[id], [data-testid]")]) {
    element.removeAttribute("id");
    element.removeAttribute("data-testid");
  }
  surface.setAttribute("data-submenu-surface", "");
  surface.setAttribute("aria-hidden", "true");
  surface.inert = true;
}

function placeSurface(surface: HTMLElement, card: HTMLElement, rect: DOMRect, motion: SubmenuMotion | null) {
  const { backgroundColor, color, font, zIndex } = getComputedStyle(card);
  const positioner = card.closest("[data-menu-positioner]");
  const width = motion?.width || `${rect.width}px`;
  const height = motion?.height || `${rect.height}px`;
  const left = motion?.left || `${rect.left}px`;
  const top = motion?.top || `${rect.top}px`;
  Object.assign(surface.style, {
    animation: "none",
    transition: "none",
    transform: "none",
    translate: "none",
    scale: "1",
    opacity: "1",
    visibility: "visible",
    pointerEvents: "none",
    position: "fixed",
    boxSizing: "border-box",
    margin: "0",
    minWidth: "0",
    minHeight: "0",
    maxWidth: "none",
    maxHeight: "none",
    backgroundColor,
    color,
    font,
    zIndex: positioner ? getComputedStyle(positioner).zIndex : zIndex,
    width,
    height,
    left: motion?.anchoredRight ? "auto" : left,
    right: motion?.anchoredRight ? `calc(${window.innerWidth}px - ${left} - ${width})` : "auto",
    top: motion?.anchoredBottom ? "auto" : top,
    bottom: motion?.anchoredBottom ? `calc(${window.innerHeight}px - ${top} - ${height})` : "auto",
  });
}

/** Rows caught while fading stay as faded as they were. */
function freezeRows(surface: HTMLElement, viewport: HTMLElement) {
  const copies = findChild(surface, "[data-menu-viewport]")?.children ?? [];
  const opacities = [...viewport.children].map((child) => getComputedStyle(child).opacity);
  for (const [index, copy] of [...copies].entries()) {
    Object.assign((copy as HTMLElement).style, {
      opacity: opacities[index] ?? "1",
      transition: "none",
      animation: "none",
    });
  }
}

/** Takes a picture of an open submenu card; none when the card has no rows yet. */
export function getMenuPopupSnapshot(card: HTMLElement): MenuPopupSnapshot | null {
  const viewport = findChild(card, "[data-menu-viewport]");
  const content = viewport && findChild(viewport, "[data-current]");
  if (!viewport || !content) return null;

  const contentRect = content.getBoundingClientRect();
  const rect = card.getBoundingClientRect();
  const surface = card.cloneNode(true) as HTMLElement;
  const motion = getMotion(card);
  stripMarks(surface);
  placeSurface(surface, card, rect, motion);
  freezeRows(surface, viewport);
  return {
    capturedAt: performance.now(),
    popup: card,
    surface,
    content: content.cloneNode(true) as HTMLElement,
    contentTop: contentRect.top - viewport.getBoundingClientRect().top,
    contentWidth: contentRect.width,
    opacity: getComputedStyle(content).opacity,
    rect,
    scrollLeft: viewport.scrollLeft,
    scrollTop: viewport.scrollTop,
    motion,
  };
}
