import { holdBack, tellHeldBack } from "@velto/ui/lib/hold-back";
import { isCharacter } from "@velto/ui/lib/is-character";

/** Where a letter means itself: text fields, lists that are searched by typing, and the fields that open them. */
const TYPED_INTO =
  "input:not([type=checkbox], [type=radio]), textarea, select, [contenteditable]:not([contenteditable=false]), [role=menu], [role=listbox], [aria-haspopup=listbox], [data-typed-into]";

export const isTypedInto = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest(TYPED_INTO) !== null;

/** Letters that follow each other within this time are a word. */
const PAUSE = 500;
/** How long a mail program or browser may take to come to the front. */
const OPENING = 5000;

const MODIFIERS = new Set(["Alt", "CapsLock", "Control", "Meta", "Shift"]);

const NONE = { at: -Infinity, isShortcut: false, isOfWord: false, isQuick: false, isLost: false };

/** The last character typed. One that was lost had no field to go to. */
let last = NONE;
let waiting: number | undefined;

function follow(event: KeyboardEvent): void {
  if (MODIFIERS.has(event.key)) return;
  const hasInterrupted = waiting !== undefined;
  clearTimeout(waiting);
  waiting = undefined;
  const isQuick = event.timeStamp - last.at < PAUSE;
  const isOfWord = isQuick && (!last.isShortcut || hasInterrupted);
  const isLost = !isTypedInto(event.target);
  // In a lost text they would press the button that was used last: call again, order again.
  const isPress = event.key === " " ? isQuick : event.key === "Enter" && isOfWord;
  if (isPress && isLost && last.isLost) {
    holdBack(event, "pressOfLostWord");
    // Keys of the page listen here, too.
    event.stopImmediatePropagation();
  }
  // A blank alone is a press, or moves the page on.
  last =
    isCharacter(event) && (isQuick || event.key !== " ")
      ? { at: Math.max(last.at, event.timeStamp), isShortcut: false, isOfWord, isQuick, isLost }
      : NONE;
}

window.addEventListener("keydown", follow, { capture: true });
window.addEventListener("pointerdown", () => (last = NONE), { capture: true });
window.addEventListener("focus", () => (last = NONE));

/**
 * Whether a key is meant as a shortcut. Letters in quick succession aren't: their field has lost the focus or isn't there
 * yet, and a name typed into nowhere must not start anything.
 */
export function isMeant(event: KeyboardEvent): boolean {
  if (!isCharacter(event)) return true;
  if (last.isOfWord && event.key !== "/") {
    tellHeldBack(event, "letterOfLostWord");
    return false;
  }
  last = { ...last, isShortcut: true };
  return true;
}

/** For a letter that follows another one, as in a menu that a letter has opened: it might still begin a word. */
export function runAlone(event: KeyboardEvent, run: () => void): void {
  if (!isCharacter(event) || !last.isQuick) return run();
  waiting = window.setTimeout(() => {
    waiting = undefined;
    run();
  }, PAUSE);
}

/** For whatever opens another program: what is typed until it is there was meant for it. */
export function expectLettersElsewhere(): void {
  last = { ...NONE, at: performance.now() + OPENING, isLost: true };
}
