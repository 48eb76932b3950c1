import { useLayoutEffect, useRef } from "react";

/**
 * For a field that loses a button with the value that it takes back: its control has the focus then, if that was in the
 * field when `hold` was called.
 */
export function useHeldFocus(value: unknown) {
  const place = useRef<HTMLDivElement>(null);
  const isHeld = useRef(false);
  useLayoutEffect(() => {
    const field = place.current;
    if (isHeld.current && field && document.activeElement === document.body) {
      const control = field.querySelector("input:not([aria-hidden])") ?? field.querySelector("button");
      (control as HTMLElement | null)?.focus();
    }
    isHeld.current = false;
  }, [value]);
  const hold = () => {
    isHeld.current = place.current?.contains(document.activeElement) ?? false;
  };
  return { place, hold };
}
