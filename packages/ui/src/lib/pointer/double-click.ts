import type { MouseEvent as ReactMouseEvent } from "react";

interface Details {
  reason: string;
  event: Event;
  cancel: () => void;
}

/** Who opens things by a double click means them to be open: its second click isn't meant for what stands there by then. */
export const isOfDoubleClick = ({ event }: Details): boolean => event instanceof MouseEvent && event.detail === 2;

type Change<Given> = (open: boolean, details: Given) => void;

/** For `onOpenChange` of whatever a button opens. */
export const keepFromDoubleClick =
  <Given extends Details>(change?: Change<Given>): Change<Given> =>
  (open, details) => {
    if (!open && isOfDoubleClick(details)) details.cancel();
    else change?.(open, details);
  };

/** For the layer around a card: a press on it leaves the focus in the card, with whoever is typing. */
export function keepFocus(event: ReactMouseEvent): void {
  if (event.target === event.currentTarget) event.preventDefault();
}

/** For what is pressed while somebody types, such as a notice or "Send": they go on where they were. */
export const leaveFocus = (event: Pick<Event, "preventDefault">): void => event.preventDefault();
