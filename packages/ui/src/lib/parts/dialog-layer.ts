import { createContext, createElement, type ReactNode, type RefObject, use, useEffect } from "react";

/** The modal dialog around a part; none for what stands in the page. */
const DialogLayerContext = createContext<RefObject<Element | null> | null>(null);

/** Whether an open modal dialog has taken the element out of reach. */
const isHidden = (element: Element): boolean => element.closest("[aria-hidden=true]") !== null;

/** Whether a modal dialog lies over the page. */
export const isPageBehindDialog = (): boolean =>
  document.querySelector("body > [aria-hidden=true][data-base-ui-inert]") !== null;

/** Tells, when asked, whether a modal dialog lies over the part that uses this: its keys must do nothing then. */
export function useIsBehindDialog(): () => boolean {
  const layer = use(DialogLayerContext);
  return () => (layer?.current ? isHidden(layer.current) : isPageBehindDialog());
}

/** Stands at both ends of a dialog and sends the focus to the other one. */
const TURN = "[data-base-ui-focus-guard]";

interface DialogLayerProps {
  popup: RefObject<HTMLElement | null>;
  children?: ReactNode;
}

/**
 * Stands around the content of a modal dialog. A field that appears behind it and takes the focus by itself would get
 * what is typed next, a password as well. And where the focus turns at the dialog's end, it does so a frame later: a second
 * Tab until then would go on through the page behind.
 */
export function DialogLayer({ popup, children }: DialogLayerProps) {
  useEffect(() => {
    const keepFocus = ({ target, relatedTarget }: FocusEvent) => {
      const card = popup.current;
      if (!card?.matches("[data-open]") || !(target instanceof Element) || target.matches(TURN)) return;
      if (card.contains(target) || !isHidden(target)) return;
      if (relatedTarget instanceof HTMLElement && !isHidden(relatedTarget)) relatedTarget.focus();
      else card.focus();
    };
    document.addEventListener("focusin", keepFocus);
    return () => document.removeEventListener("focusin", keepFocus);
  }, [popup]);
  return createElement(DialogLayerContext, { value: popup }, children);
}
