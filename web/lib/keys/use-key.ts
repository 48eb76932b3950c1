import { type RegisterableHotkey, useHotkey } from "@tanstack/react-hotkeys";
import { useIsBehindDialog } from "@velto/ui/lib/dialog-layer";
import type { RefObject } from "react";

/** Where a letter means itself: text fields, lists that are searched by typing, and the fields that open them. */
const TYPED_INTO =
  "input:not([type=checkbox], [type=radio]), textarea, select, [contenteditable]:not([contenteditable=false]), [role=menu], [role=listbox], [aria-haspopup=listbox], [data-typed-into]";

export const isTypedInto = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest(TYPED_INTO) !== null;

interface KeyOptions {
  /**
   * A key of the page leaves text fields and open menus alone: for letters. One of the window works there too: for keys
   * with Mod, and for the letters of an open menu.
   */
  scope?: "page" | "window";
  enabled?: boolean;
  /**
   * The control that the key stands for, marked `data-shortcut-key`. Where several on the page share a key, the first one
   * answers that is marked `data-shortcut="main"`, else the first one. One that isn't drawn answers where no other is.
   */
  control?: RefObject<HTMLElement | null>;
}

/**
 * Runs on a key while the component is shown: `useKey("Shift+V", open)`. Never behind an open dialog, nor when what has
 * the focus took the key for itself.
 */
export function useKey(
  key: Extract<RegisterableHotkey, string>,
  run: (event: KeyboardEvent) => void,
  { scope = "page", enabled = true, control }: KeyOptions = {},
): void {
  const isBehindDialog = useIsBehindDialog();
  useHotkey(
    key,
    (event) => {
      if (event.defaultPrevented || isBehindDialog()) return;
      if (scope === "page" && isTypedInto(event.target)) return;
      if (control && answeringControl(key) !== control.current) return;
      event.preventDefault();
      run(event);
    },
    { enabled, conflictBehavior: "allow", ignoreInputs: false, preventDefault: false, stopPropagation: false },
  );
}

function answeringControl(key: string): HTMLElement | null {
  const controls = [...document.querySelectorAll<HTMLElement>(`[data-shortcut-key="${key}"]`)].filter(
    (element) => element.checkVisibility() && !element.closest("[inert], [aria-hidden=true]"),
  );
  return controls.find(({ dataset }) => dataset.shortcut === "main") ?? controls[0] ?? null;
}
