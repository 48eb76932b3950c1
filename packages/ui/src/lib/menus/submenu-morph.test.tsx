/*
 * Checks the change from one submenu card to the next on real elements, with sizes, styles and
 * animations measured in the page. Each test builds cards with open(), takes a snapshot of the old
 * one with look() and gives it to morphSubmenu with the new card's viewport. The glide and the
 * clean-up come in later frames or after a timer, so the tests poll before they measure.
 */
import { afterEach, expect, it } from "vitest";
import { getMenuPopupSnapshot, type MenuPopupSnapshot } from "./get-menu-popup-snapshot";
import { type Holder, morphSubmenu, type SubmenuHandoff } from "./submenu-morph";

type Box = { left: number; top: number; width: number; height: number };

const FIRST: Box = { left: 100, top: 40, width: 150, height: 90 };
const SECOND: Box = { left: 100, top: 80, width: 260, height: 200 };
const THIRD: Box = { left: 100, top: 120, width: 180, height: 60 };

// Cards and frozen copies both land in the body, and frozen() searches the whole document, so
// leftovers would spoil the next test's count.
afterEach(() => document.body.replaceChildren());

/** A submenu as the menu draws it; without a size yet, it waits for its place. */
function open(box: Box, placed = true) {
  const positioner = document.createElement("div");
  positioner.setAttribute("data-menu-positioner", "");
  positioner.className = "menu-positioner";
  positioner.style.cssText = `position: fixed; left: ${box.left}px; top: ${box.top}px`;
  positioner.innerHTML = `<div role="menu" class="menu-popup" data-open data-submenu-switch style="width: 100%; height: 100%">
    <div data-menu-viewport class="menu-viewport"><div data-current><p id="row">Row ${box.top}</p></div></div></div>`;
  document.body.append(positioner);
  // Writing these variables changes the positioner's style attribute, which morphSubmenu watches;
  // without a width and height above 0 it keeps waiting.
  const place = () => {
    positioner.style.setProperty("--positioner-width", `${box.width}px`);
    positioner.style.setProperty("--positioner-height", `${box.height}px`);
  };
  if (placed) place();
  const card = positioner.firstElementChild as HTMLElement;
  // Held at its beginning: on a busy machine it would be over before anybody looks.
  card.animate = (...frames) => {
    // Goes through the prototype, as card.animate is this wrapper by now and would call itself.
    const animation = Element.prototype.animate.apply(card, frames);
    animation.pause();
    return animation;
  };
  return { card, place, viewport: card.firstElementChild as HTMLElement };
}

const look = (card: HTMLElement) => getMenuPopupSnapshot(card) as MenuPopupSnapshot;
const frozen = () => document.querySelectorAll("[data-submenu-surface]");
const boxOf = (element: Element): Box => {
  const { left, top, width, height } = element.getBoundingClientRect();
  return { left, top, width, height };
};

async function glideOf(card: HTMLElement): Promise<Animation> {
  await expect.poll(() => card.getAnimations().some(({ id }) => id === "submenu-geometry")).toBe(true);
  return card.getAnimations().find(({ id }) => id === "submenu-geometry") as Animation;
}

it("starts exactly over the old card, ends at its own place and leaves nothing behind", async () => {
  const old = open(FIRST);
  const next = open(SECOND);
  morphSubmenu(next.viewport, look(old.card), { current: null });
  expect(frozen()).toHaveLength(1);
  expect(boxOf(frozen()[0] as Element)).toEqual(FIRST);
  expect(getComputedStyle(old.card).visibility).toBe("hidden");

  const glide = await glideOf(next.card);
  // Paused at its first keyframe, the card has the old size, 150 by 90, and stands 80 - 40 = 40
  // pixels above its own place.
  expect(boxOf(next.card)).toEqual(FIRST);
  expect(frozen()).toHaveLength(0);
  expect(next.viewport.textContent).toContain("Row 40");

  glide.finish();
  // The clean-up runs in a promise callback after finish(), so its result can't be read at once.
  await expect.poll(() => next.card.hasAttribute("data-submenu-animating")).toBe(false);
  expect(boxOf(next.card)).toEqual(SECOND);
  expect(next.viewport.textContent).not.toContain("Row 40");
  expect(next.card.getAttribute("style")).not.toContain("--submenu-to");
});

it("hands the frozen copy on when the user moves on before the second card stands", async () => {
  const handoff: Holder<SubmenuHandoff> = { current: null };
  const old = open(FIRST);
  const skipped = open(SECOND, false);
  const end = morphSubmenu(skipped.viewport, look(old.card), handoff);
  const copy = handoff.current?.snapshot as MenuPopupSnapshot;

  const last = open(THIRD);
  morphSubmenu(last.viewport, copy, handoff);
  // The last card owns the handoff by now, so ending the skipped change must leave the copy that
  // the last card still glides from.
  end?.();
  expect(frozen()).toHaveLength(1);

  await glideOf(last.card);
  expect(boxOf(last.card)).toEqual(FIRST);
  expect(frozen()).toHaveLength(0);
  expect(handoff.current).toBeNull();
});

it("shows a card whose place never gets known", async () => {
  const old = open(FIRST);
  const lost = open(SECOND, false);
  morphSubmenu(lost.viewport, look(old.card), { current: null });
  expect(getComputedStyle(lost.card).visibility).toBe("hidden");
  // Without a size only the 200 ms timer ends the wait, and it shows the card with no glide.
  await expect.poll(() => getComputedStyle(lost.card).visibility).toBe("visible");
  expect(frozen()).toHaveLength(0);
});
