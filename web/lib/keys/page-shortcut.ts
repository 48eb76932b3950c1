import { type RegisterableHotkey, useHotkey } from "@tanstack/react-hotkeys";
import type { RefObject } from "react";

/** Not behind an open dialog, which takes the rest of the page out of reach. */
const isReachable = (element: HTMLElement) =>
  element.checkVisibility() && !element.closest("[inert], [aria-hidden=true]");

/** Where a letter means itself: text fields, and lists that are searched by typing. A picker's button isn't one. */
const TYPED_INTO =
  "input:not([type=checkbox], [type=radio]), textarea, select, [contenteditable]:not([contenteditable=false]), [role=menu], [role=listbox], [aria-haspopup=listbox]";

/**
 * Opens a toolbar control by a key. Where several controls on the page share the key, the first one answers that is
 * marked `data-shortcut="main"`, else the first one.
 */
export function usePageShortcut(
  key: Extract<RegisterableHotkey, string>,
  control: RefObject<HTMLElement | null>,
  open: () => void,
): void {
  useHotkey(
    key,
    (event) => {
      if (event.defaultPrevented || (event.target instanceof Element && event.target.closest(TYPED_INTO))) return;
      const controls = [...document.querySelectorAll<HTMLElement>(`[data-shortcut-key="${key}"]`)].filter(isReachable);
      const answering = controls.find(({ dataset }) => dataset.shortcut === "main") ?? controls[0];
      if (!answering || answering !== control.current) return;
      event.preventDefault();
      open();
    },
    { conflictBehavior: "allow", ignoreInputs: false, preventDefault: false, stopPropagation: false },
  );
}
