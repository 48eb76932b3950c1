import { stopEvent } from "./stop-event";

// Many people click twice wherever something opens. The second click is meant for what the first one hit, and by then a
// page may have come up under the pointer: a call would begin there, or a sequence go on. Or a new row has moved the button
// away, and whoever types its name would lose the focus.

const PRESSED = "a[href], button, [role=button], [role=option], [role=row], [role=tab], [role^=menuitem]";

/** What the first click hit. */
let pressed: Element | null | undefined;

function stopSecond(event: MouseEvent): void {
  if (event.type === "mousedown" && event.detail !== 2)
    pressed = event.target instanceof Element ? event.target.closest(PRESSED) : undefined;
  // Whoever clicks on means what stands there now.
  if (event.detail !== 2 || !pressed || pressed.contains(event.target as Node)) return;
  stopEvent(event, "the second of two quick clicks was meant for what the first one hit");
}

// Rules that stand beside components are run without a page, too.
if (typeof window !== "undefined")
  for (const type of ["mousedown", "click", "dblclick"] as const)
    window.addEventListener(type, stopSecond, { capture: true });
