import { holdBack } from "./hold-back";
import { CONTROLS, isArea } from "./controls";
import { isBehind } from "./second-click";

// What has the focus can go or be switched off under it: a save runs, a row is deleted, a question is answered. The next
// letters would go nowhere, and Tab would begin at the top of the window. So the focus comes back once the control works
// again, and otherwise goes on beside it.

/** Where something stood. */
interface Place {
  own: Element;
  parent: Element;
  before: Element | null;
  after: Element | null;
}

interface Stand {
  control: HTMLElement;
  /** From the control outwards. */
  places: Place[];
}

interface Loss extends Stand {
  at: number;
  /** Who has got the focus instead. */
  heir?: HTMLElement | undefined;
  /** What still has the focus, and is about to go. */
  leaving?: Element | null;
}

/** A control that doesn't say that it is busy may be switched off for good. */
const PATIENCE = 500;
/** Nobody looks where the focus has gone and presses again in less. */
const SECOND_PRESS = 300;

const ANY_CONTROL =
  ":is(a[href], button, input, select, textarea, [tabindex], [contenteditable=true]):not([data-base-ui-focus-guard])";
const TEXT = "input:not([type=checkbox], [type=radio]), textarea, [contenteditable=true]";
const OUT_OF_REACH = "[inert], [aria-hidden=true]:not([data-base-ui-inert]), [data-closed]";
const DIALOG = "[role=dialog], [role=alertdialog]";
const LAYER = "body > [data-base-ui-portal]";

const isUsable = (control: Element): boolean =>
  control.isConnected &&
  !control.matches(":disabled") &&
  !control.closest(OUT_OF_REACH) &&
  control.checkVisibility({ visibilityProperty: true });

/** Whether a modal dialog lies over it. */
const isCovered = (control: Element): boolean => control.closest("[data-base-ui-inert]") !== null;

const controlsOf = (part: Element): HTMLElement[] => [
  ...(part.matches(ANY_CONTROL) ? [part as HTMLElement] : []),
  ...part.querySelectorAll<HTMLElement>(ANY_CONTROL),
];

function placesOf(control: Element): Place[] {
  const places: Place[] = [];
  for (let own = control; own.parentElement; own = own.parentElement) {
    const { parentElement: parent, previousElementSibling: before, nextElementSibling: after } = own;
    places.push({ own, parent, before, after });
  }
  return places;
}

/** The nearest first: what has taken the place, what follows, then what comes before. */
function neighboursOf({ own, parent, before, after }: Place): Element[] {
  const all = [...parent.children];
  const known = [own, before].find((each) => each?.parentElement === parent);
  const next = known ? all.indexOf(known) + 1 : before && after ? Math.max(all.indexOf(after), 0) : 0;
  return [...all.slice(next), ...all.slice(0, next).toReversed()].filter((each) => each !== own);
}

/** By menu or dialog: what it was opened from, which it may take away with its row. */
const openers = new WeakMap<Element, Stand>();

/** The key that was used last, unless the pointer or its wheel was since. */
let lastKey: string | undefined;

/** Whoever writes when a colleague deletes the row writes on for a while. Enter and Escape end a text of one line. */
const isWriting = (control: Element): boolean =>
  control.matches(TEXT) && !(control.matches("input") && (lastKey === "Enter" || lastKey === "Escape"));

/** Who goes on for a control: the same one of the next row, what has taken its place, a neighbour, or the area around it. */
function heirOf({ control, places }: Stand): HTMLElement | undefined {
  // The next letters would change another row, and a space would press a button. Tab goes on from here all the same.
  if (isWriting(control)) return undefined;
  // A letter that is meant for the page would change a text that nobody has chosen. The buttons of a number belong to it.
  const number = control.closest("[data-slot=number-field-group]");
  const mayWrite = (each: Element) => !each.matches(TEXT) || number?.contains(each) === true;
  const isFit = (each: Element | undefined): each is HTMLElement =>
    each !== undefined && each.matches(CONTROLS) && mayWrite(each) && isUsable(each);
  // A row that fades is still there, but can't be used.
  const gone = places.findLastIndex(({ own }) => !own.isConnected || own.matches(OUT_OF_REACH));
  const around = places.slice(Math.max(gone, 0));
  for (const [step, place] of around.entries()) {
    if (isArea(place.own) && isUsable(place.own)) return place.own;
    if (place.parent === document.body) {
      const opener = openers.get(place.own);
      return opener && standIn(opener);
    }
    const rank = step === 0 ? controlsOf(place.own).indexOf(control) : 0;
    for (const neighbour of neighboursOf(place)) {
      if (isArea(neighbour) && isUsable(neighbour)) return neighbour;
      const controls = controlsOf(neighbour);
      const heir = [controls[rank], ...controls].find(isFit);
      if (heir) return heir;
    }
  }
  return undefined;
}

const standIn = (stand: Stand) => (isUsable(stand.control) ? stand.control : heirOf(stand));

let loss: Loss | undefined;
/** What got the focus by itself, until a key or the pointer is used. */
let led: Element | undefined;
let ledAt = 0;
let changes: MutationObserver | undefined;
/** What had the focus when another window came to the front. */
let left: Loss | undefined;

/** A dialog takes the focus itself when a control in it goes. */
function isAdrift({ heir, leaving, places }: Loss): boolean {
  const { activeElement: holder, body } = document;
  if (!holder || holder === body || holder === heir || holder === leaving) return true;
  return holder.matches(DIALOG) && places.some(({ own }) => own === holder);
}

function forget(): void {
  loss = undefined;
  changes?.disconnect();
}

function leadTo(place: HTMLElement): void {
  led = place;
  ledAt = performance.now();
  place.focus({ preventScroll: true });
  // Whoever has scrolled on reads elsewhere by now.
  if (lastKey) place.scrollIntoView({ block: "nearest", inline: "nearest" });
}

/** Some parts choose themselves who goes on, once they are drawn: they come first. */
const afterDrawing = (run: () => void) => requestAnimationFrame(() => setTimeout(run));

function goOn(): void {
  if (!loss || !isAdrift(loss)) return forget();
  if (loss.heir) return;
  const { control, at } = loss;
  const isWaiting = control.isConnected && (control.matches("[data-loading]") || performance.now() < at + PATIENCE);
  if (isWaiting || isUsable(control)) return;
  const heir = heirOf(loss);
  if (heir && !isCovered(heir)) leadTo((loss.heir = heir));
  if (!control.isConnected) forget();
}

function follow(): void {
  if (!loss) return;
  const { control } = loss;
  if (!isAdrift(loss)) forget();
  else if (isUsable(control) && !isCovered(control)) {
    forget();
    control.focus({ preventScroll: true });
  } else if (!loss.heir) afterDrawing(goOn);
}

function begin(next: Loss): void {
  loss = next;
  changes ??= new MutationObserver(follow);
  const attributeFilter = ["disabled", "data-loading", "style", "hidden", "inert", "aria-hidden"];
  changes.observe(document, { subtree: true, childList: true, attributeFilter });
  follow();
  setTimeout(goOn, PATIENCE + 1);
}

/** The control is still in its place by then, whatever happens to it. */
function note({ target, relatedTarget }: FocusEvent): void {
  if (relatedTarget || !(target instanceof HTMLElement) || target === loss?.leaving) return;
  const next = { control: target, places: placesOf(target), at: performance.now() };
  queueMicrotask(() => {
    if (document.activeElement === target) left = next;
    // Otherwise somebody has pressed beside it.
    else if (isAdrift(next) && !isUsable(target)) begin(next);
  });
}

/** What goes meanwhile says nothing of it. */
function returnToWindow(): void {
  if (left && isAdrift(left) && !isUsable(left.control)) begin(left);
}

/** Whether a layer is the other one, or was opened from there, by whatever steps. */
function stemsFrom(layer: Element | undefined, other: Element): boolean {
  if (!layer || layer === other) return layer === other;
  const opener = openers.get(layer);
  return stemsFrom(opener?.places.find(({ parent }) => parent === document.body)?.own, other);
}

function arrive({ target, relatedTarget }: FocusEvent): void {
  left = undefined;
  if (loss && !isAdrift(loss)) forget();
  const layer = (target as Element).closest(LAYER);
  if (!layer || !(relatedTarget instanceof HTMLElement)) return;
  // Whoever comes back, as from a notice to the dialog, hasn't opened it there.
  const from = relatedTarget.closest("body > *") ?? undefined;
  if (!stemsFrom(from, layer)) openers.set(layer, { control: relatedTarget, places: placesOf(relatedTarget) });
}

function use(event: Event): void {
  lastKey = event instanceof KeyboardEvent ? event.key : undefined;
  // A key that is held down, or pressed twice, was meant for what has gone: it would delete the next row, too.
  const isPress = event instanceof KeyboardEvent && (event.key === "Enter" || event.key === " ");
  const isLate = isPress && (event.repeat || performance.now() < ledAt + SECOND_PRESS);
  if (isLate && led && led === document.activeElement) {
    return holdBack(event, "pressAfterLoss");
  }
  led = undefined;
  if (!loss) return;
  // A double click ends on a control that its first half has switched off.
  const isSecond = event instanceof MouseEvent && isBehind(loss.control, event);
  if (loss.heir || (event instanceof MouseEvent && !isSecond)) forget();
}

// Rules that stand beside components are run without a page, too.
if (typeof window !== "undefined") {
  window.addEventListener("focusout", note, { capture: true });
  window.addEventListener("focusin", arrive, { capture: true });
  window.addEventListener("focus", returnToWindow);
  for (const type of ["keydown", "pointerdown"]) window.addEventListener(type, use, { capture: true });
  window.addEventListener("wheel", () => (lastKey = undefined), { capture: true, passive: true });
}

/** Whether the focus has come by itself, and not by a key or the pointer. */
export const isLed = (control: Element): boolean => control === led;

/** Tells, when asked, who has the place of a control by then: itself, unless it has gone. */
export function keepPlace(control: HTMLElement): () => HTMLElement | undefined {
  const places = placesOf(control);
  return () => (control.isConnected ? control : heirOf({ control, places }));
}

/** Gives a control the focus, now or as soon as it works. */
export function focusOnceReady(control: HTMLElement): void {
  const leaving = document.activeElement;
  control.focus({ preventScroll: true });
  if (control.matches(":disabled")) begin({ control, places: placesOf(control), at: performance.now(), leaving });
}

/** Whether what had the focus has gone or is switched off, and nobody has gone on elsewhere. */
export const isFocusLost = (): boolean => {
  const { activeElement: holder, body } = document;
  return !holder || holder === body || holder === led || holder.matches(":disabled");
};

/** For what was asked for and has taken its own button away meanwhile: whoever hasn't gone on elsewhere goes on there. */
export function goOnAt(control: HTMLElement | null | undefined): void {
  if (control && isFocusLost()) focusOnceReady(control);
}
