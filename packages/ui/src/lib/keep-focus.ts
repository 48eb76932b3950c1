import { isBehind } from "./second-click";

// A control that is switched off loses the focus, and the next Tab would begin at the top of the window. Once it works
// again, whoever hasn't gone on elsewhere goes on from there.
let waiting: Element | undefined;

const forget = () => (waiting = undefined);

function watch(): void {
  new MutationObserver((changes) => {
    for (const { target } of changes) {
      if (!(target instanceof HTMLElement)) continue;
      const isOff = target.matches(":disabled");
      if (isOff && target === document.activeElement) waiting = target;
      if (!isOff && target === waiting) target.focus({ preventScroll: true });
    }
  }).observe(document, { subtree: true, attributeFilter: ["disabled"] });
  window.addEventListener("focusin", forget);
  // A double click ends on a control that its first half has switched off.
  window.addEventListener("pointerdown", (event) => (waiting && isBehind(waiting, event)) || forget(), {
    capture: true,
  });
}

// Rules that stand beside components are run without a page, too.
if (typeof document !== "undefined") watch();

/** Gives a control the focus, now or as soon as it works. */
export function focusOnceReady(control: HTMLElement): void {
  control.focus({ preventScroll: true });
  if (control.matches(":disabled")) waiting = control;
}

/** For what was asked for and has taken its own button away meanwhile: whoever hasn't gone on elsewhere goes on there. */
export function goOnAt(control: HTMLElement | null | undefined): void {
  if (control && document.activeElement === document.body) focusOnceReady(control);
}
