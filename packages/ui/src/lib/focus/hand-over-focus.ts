/**
 * For what is about to disappear under the focus, such as a row or a chip: the first of its neighbours that is there gets
 * it. Otherwise the next Tab would begin at the top of the window.
 */
export function handOverFocus(leaving: Element, ...neighbours: (Element | null | undefined)[]): void {
  if (!leaving.contains(document.activeElement)) return;
  const isThere = (element: unknown): element is HTMLElement =>
    element instanceof HTMLElement && !leaving.contains(element);
  const next = neighbours.find(isThere);
  // Under the mouse a list stays where it is.
  const options = { preventScroll: !document.activeElement?.matches(":focus-visible") };
  next?.focus(options);
  // A button that only works again once the other is gone.
  if (document.activeElement !== next) requestAnimationFrame(() => next?.focus(options));
}
