/** What the Tab key stops at. */
export const CONTROLS =
  ":is(a[href], button, input, select, textarea, [tabindex='0'], [contenteditable=true]):not(:disabled, [tabindex='-1'], [inert] *)";

/** An area that can have the focus itself, such as a page or a dialog; not one of the controls that arrows lead to. */
export const isArea = (place: Element | null | undefined): place is HTMLElement =>
  place instanceof HTMLElement &&
  place.matches("[tabindex='-1']") &&
  (place.matches("div:not([role])") || place.querySelector(CONTROLS) !== null);
