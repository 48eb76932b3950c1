import { createContext, type KeyboardEvent, type MouseEvent, use, useEffect, useState } from "react";
import { keepFromDoubleClick } from "../lib/stray-press";

/** The open dialogs in which something was typed or chosen. */
const filled = new Set<TypedGuard>();

/** Whether somebody would lose what they have entered in an open dialog. */
export const hasFilledDialog = (): boolean => filled.size > 0;

const LISTS =
  ":is([data-slot=combobox-popup], [data-slot=select-popup], [data-slot*=popover-], .menu-popup)[data-open]:not([aria-hidden=true] *)";

/** What one dialog knows of a press beside it. */
class TypedGuard {
  #hasList = false;

  fill = (): void => {
    filled.add(this);
  };
  empty = (): void => {
    filled.delete(this);
  };
  /** For each press, before anything answers to it: one beside an open list or calendar closes that alone. */
  look = (): void => {
    this.#hasList = document.querySelector(LISTS) !== null;
  };
  refuses = (reason: string): boolean => reason === "outside-press" && (this.#hasList || filled.has(this));
}

export const TypedGuardContext = createContext(new TypedGuard());

type Details = Parameters<ReturnType<typeof keepFromDoubleClick>>[1];

/**
 * For the root of a dialog: a press beside it doesn't close it once it is filled. Its buttons and Escape still do. The
 * first result goes to the card by `TypedGuardContext`.
 */
export function useTypedGuard<Change extends Details>(onOpenChange?: (open: boolean, details: Change) => void) {
  const [guard] = useState(() => new TypedGuard());
  const change = (open: boolean, details: Change) => {
    if (open) guard.empty();
    else if (guard.refuses(details.reason)) return details.cancel();
    keepFromDoubleClick(onOpenChange)(open, details);
  };
  return [guard, change] as const;
}

const CHOICES = "[role=option], [role=gridcell], [role^=menuitem]";

/** For its card: notices what happens in it, and in the lists and calendars that it opens. */
export function useTypedMarks() {
  const guard = use(TypedGuardContext);
  useEffect(() => {
    document.addEventListener("pointerdown", guard.look, true);
    return () => {
      document.removeEventListener("pointerdown", guard.look, true);
      guard.empty();
    };
  }, [guard]);
  return {
    onInput: guard.fill,
    onDrop: guard.fill,
    onClick: ({ target }: MouseEvent) => {
      if ((target as Element).closest(CHOICES)) guard.fill();
    },
    onKeyDown: ({ key, target }: KeyboardEvent) => {
      const isChoice = (target as Element).matches(`${CHOICES}, [aria-activedescendant]`);
      if (isChoice && (key === "Enter" || key === " ")) guard.fill();
    },
  };
}
