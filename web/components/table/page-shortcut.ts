import { type RegisterableHotkey, useHotkey } from "@tanstack/react-hotkeys";
import type { RefObject } from "react";

/** Not behind an open dialog, which takes the rest of the page out of reach. */
const isReachable = (element: HTMLElement) =>
  element.checkVisibility() && !element.closest("[inert], [aria-hidden=true]");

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
    () => {
      const controls = [...document.querySelectorAll<HTMLElement>(`[data-shortcut-key="${key}"]`)].filter(isReachable);
      const answering = controls.find(({ dataset }) => dataset.shortcut === "main") ?? controls[0];
      if (answering && answering === control.current) open();
    },
    { conflictBehavior: "allow" },
  );
}
