// A text that ends in an ellipsis is whole in the tip that the pointer brings up: a name, an amount, what a field holds.

/** Attributes that say more than the text alone, so that it needs no tip. */
const HAS_TIP = "[title], [data-slot=tooltip-trigger], [type=password]";

let told: HTMLElement | undefined;

const isCut = (element: Element): element is HTMLElement =>
  element instanceof HTMLElement &&
  getComputedStyle(element).textOverflow === "ellipsis" &&
  element.scrollWidth > element.clientWidth;

const wholeText = (element: HTMLElement): string =>
  element instanceof HTMLInputElement ? element.value || element.placeholder : element.innerText;

function tellWhole({ target }: PointerEvent): void {
  if (!(target instanceof Element) || told?.contains(target)) return;
  told?.removeAttribute("title");
  // A badge or a figure may stand within the text.
  told = [target, target.parentElement, target.parentElement?.parentElement].find((each) => each && isCut(each)) as
    | HTMLElement
    | undefined;
  if (told?.closest(HAS_TIP)) told = undefined;
  if (told) told.title = wholeText(told).trim();
}

// Tests of rules that stand beside components load this file without a page.
if (typeof window !== "undefined") window.addEventListener("pointerover", tellWhole, { passive: true });
