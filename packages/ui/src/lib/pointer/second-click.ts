import { stopEvent } from "./stop-event";

// Many people click twice on everything that opens. The second click is meant for what the first one hit, but a page
// may have come up under the pointer meanwhile: it would begin a call or resume a sequence. Or a new row has moved the
// button away, and a member who types the row's name would lose the focus.

const PRESSED = "a[href], button, [role=button], [role=option], [role=row], [role=tab], [role^=menuitem]";

/** What the first click hit. */
let pressed: Element | null | undefined;

function stopSecond(event: MouseEvent): void {
  if (event.type === "mousedown" && event.detail !== 2)
    pressed = event.target instanceof Element ? event.target.closest(PRESSED) : undefined;
  // A third click is meant for what is under the pointer now.
  if (event.detail !== 2 || !pressed || pressed.contains(event.target as Node)) return;
  stopEvent(event, "the second of two quick clicks was meant for what the first one hit");
}

// Tests of rules that stand beside components load this file without a page.
if (typeof window !== "undefined")
  for (const type of ["mousedown", "click", "dblclick"] as const)
    window.addEventListener(type, stopSecond, { capture: true });
