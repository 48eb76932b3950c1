import { type RegisterableHotkey, useHotkey } from "@tanstack/react-hotkeys";
import { useIsBehindDialog } from "@velto/ui/lib/dialog-layer";
import type { RefObject } from "react";
import { isMeant, isTypedInto, runAlone } from "./lone-letters";

interface KeyOptions {
  /**
   * A key of the page leaves text fields and open menus alone: for letters. One of the window works there too: for keys
   * with Mod, and for the letters of an open menu, which wait a moment when they come quickly: a word may follow.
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
 * the focus took the key for itself, nor for the letters of a word.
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
      if (!isMeant(event)) return;
      event.preventDefault();
      if (scope === "page") run(event);
      else runAlone(event, () => run(event));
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
