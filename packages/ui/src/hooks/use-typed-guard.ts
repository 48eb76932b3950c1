import { createContext, type KeyboardEvent, type MouseEvent, use, useEffect, useState } from "react";

/** One entry for each open dialog in which something was typed or chosen. */
const filled = new Set<object>();

/** Whether somebody would lose what they have entered in an open dialog. */
export const hasFilledDialog = (): boolean => filled.size > 0;

export const TypedGuardContext = createContext<object>({});

type Details = { reason: string; cancel: () => void };

/**
 * For the root of a dialog: a press beside it doesn't close it once it is filled. Its buttons and Escape still do. The
 * first result goes to the card by `TypedGuardContext`.
 */
export function useTypedGuard<Change extends Details>(onOpenChange?: (open: boolean, details: Change) => void) {
  const [guard] = useState(() => ({}));
  const change = (open: boolean, details: Change) => {
    if (open) filled.delete(guard);
    else if (details.reason === "outside-press" && filled.has(guard)) return details.cancel();
    onOpenChange?.(open, details);
  };
  return [guard, change] as const;
}

const CHOICES = "[role=option], [role=gridcell], [role^=menuitem]";

/** For its card: notices what happens in it, and in the lists and calendars that it opens. */
export function useTypedMarks() {
  const guard = use(TypedGuardContext);
  useEffect(
    () => () => {
      filled.delete(guard);
    },
    [guard],
  );
  const mark = () => {
    filled.add(guard);
  };
  return {
    onInput: mark,
    onDrop: mark,
    onClick: ({ target }: MouseEvent) => {
      if ((target as Element).closest(CHOICES)) mark();
    },
    onKeyDown: ({ key, target }: KeyboardEvent) => {
      const isChoice = (target as Element).matches(`${CHOICES}, [aria-activedescendant]`);
      if (isChoice && (key === "Enter" || key === " ")) mark();
    },
  };
}
