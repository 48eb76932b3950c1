import { type RegisterableHotkey, useHotkey } from "@tanstack/react-hotkeys";
import { useIsBehindDialog } from "@velto/ui/lib/parts/dialog-layer";
import { isTypedInto, lastTyped } from "@velto/ui/lib/input/last-typed";
import type { RefObject } from "react";

/** Longer than between two letters of a word. */
const WORD_GOES_ON = 400;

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
      const typed = lastTyped();
      const isAlone = !/^\p{L}$/u.test(event.key) || typed.word.length < 2;
      if (!isAlone && (scope === "page" || typed.word.length > 2)) return;
      event.preventDefault();
      if (isAlone) run(event);
      else setTimeout(() => lastTyped() === typed && run(event), WORD_GOES_ON);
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
