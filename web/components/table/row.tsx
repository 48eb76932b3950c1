// The rows share the tracks of one grid, which native table elements can't do.

import { cn } from "@velto/ui/lib/parts/cn";
import {
  type ComponentProps,
  type FocusEvent,
  type KeyboardEvent,
  type MouseEvent,
  type PointerEvent,
  useId,
} from "react";

/** Controls that handle clicks themselves; the row ignores those clicks. */
const INTERACTIVE =
  "a, button, input, select, textarea, label, [role=button], [role=checkbox], [role=combobox], [role=link], [role=menuitem], [role=switch], [contenteditable]:not([contenteditable=false]), [tabindex]";

export type TableRowProps = Omit<ComponentProps<"div">, "onActivate"> & {
  active?: boolean;
  selected?: boolean;
  /** Opens the row: by a click beside its controls, or by Enter or Space. */
  onActivate?: (event: MouseEvent<HTMLDivElement> | KeyboardEvent<HTMLDivElement>) => void;
  /** Called when the pointer or the focus reaches the row. */
  onHover?: () => void;
};

/**
 * The element under the event; undefined for popups of a cell, whose events React passes on although they are rendered
 * elsewhere.
 */
function targetInside({ currentTarget, target }: { currentTarget: Element; target: EventTarget }): Element | undefined {
  return target instanceof Element && currentTarget.contains(target) ? target : undefined;
}

/** A row under the pointer is paler than the one that is open beside the table. */
const HIGHLIGHT =
  "before:pointer-events-none before:absolute before:inset-y-0 before:inset-x-1 before:-z-10 before:rounded-lg hover:before:bg-accent/60 data-active:before:bg-accent data-selected:before:bg-accent";

/** Neighbouring selected rows form one band, even if each row has its own wrapper. */
const BAND = cn(
  "has-[+[data-selected]]:data-selected:before:rounded-b-none [[data-selected]+&]:data-selected:before:rounded-t-none",
  // Names the wrappers: with a general selector, each insertion would recompute the styles of everything beside it.
  "[[data-slot=row-box]:has(+[data-slot=row-box]>[data-selected])>&]:data-selected:before:rounded-b-none",
  "[[data-slot=row-box]:has(>[data-selected])+[data-slot=row-box]>&]:data-selected:before:rounded-t-none",
);

export function TableRow({
  active = false,
  selected,
  onActivate,
  onHover,
  onPointerEnter,
  onFocus,
  onClick,
  onKeyDown,
  className,
  ...props
}: TableRowProps) {
  const handlePointerEnter = (event: PointerEvent<HTMLDivElement>) => {
    onPointerEnter?.(event);
    if (!event.defaultPrevented && event.pointerType !== "touch" && targetInside(event)) onHover?.();
  };
  const handleFocus = (event: FocusEvent<HTMLDivElement>) => {
    onFocus?.(event);
    if (!event.defaultPrevented && event.target === event.currentTarget) onHover?.();
  };
  const handleClick = (event: MouseEvent<HTMLDivElement>) => {
    onClick?.(event);
    const target = targetInside(event);
    if (event.defaultPrevented || !target) return;
    const control = target.closest(INTERACTIVE);
    if (!control || control === event.currentTarget) onActivate?.(event);
  };
  const handleKeyDown = (event: KeyboardEvent<HTMLDivElement>) => {
    onKeyDown?.(event);
    if (!onActivate || event.defaultPrevented || event.target !== event.currentTarget) return;
    if (event.key !== "Enter" && event.key !== " ") return;
    event.preventDefault();
    onActivate(event);
  };
  const ownId = useId();
  const id = props.id ?? ownId;
  return (
    <div
      role="row"
      id={id}
      // Table rows have no accessible name of their own, so that a screen reader would announce nothing.
      aria-labelledby={onActivate && id}
      data-slot="table-row"
      aria-current={active ? "true" : undefined}
      aria-selected={selected}
      data-active={active ? "true" : undefined}
      data-selected={selected ? "true" : undefined}
      tabIndex={onActivate ? 0 : undefined}
      onPointerEnter={handlePointerEnter}
      onFocus={handleFocus}
      onClick={handleClick}
      onKeyDown={handleKeyDown}
      className={cn(
        "group/row relative isolate col-span-full grid min-h-10 grid-cols-subgrid items-center outline-none",
        "focus-visible:ring-2 focus-visible:ring-ring focus-visible:ring-inset",
        HIGHLIGHT,
        BAND,
        onActivate && "cursor-pointer",
        className,
      )}
      {...props}
    />
  );
}
