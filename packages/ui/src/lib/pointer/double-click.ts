import type { MouseEvent as ReactMouseEvent } from "react";

interface Details {
  reason: string;
  event: Event;
  cancel: () => void;
}

/**
 * The second click of a double click on a button must not close what the first one opened, nor press what has come up
 * under the pointer.
 */
export const isOfDoubleClick = ({ event }: Details): boolean => event instanceof MouseEvent && event.detail === 2;

type Change<Given> = (open: boolean, details: Given) => void;

/** For `onOpenChange` of everything that a button opens. */
export const keepFromDoubleClick =
  <Given extends Details>(change?: Change<Given>): Change<Given> =>
  (open, details) => {
    if (!open && isOfDoubleClick(details)) details.cancel();
    else change?.(open, details);
  };

/** For the layer around a card: a press on it leaves the focus in the card, where the member may be typing. */
export function keepFocus(event: ReactMouseEvent): void {
  if (event.target === event.currentTarget) event.preventDefault();
}

/** For what is pressed while the member types, such as a notice or "Send": the focus stays in their text. */
export const leaveFocus = (event: Pick<Event, "preventDefault">): void => event.preventDefault();
