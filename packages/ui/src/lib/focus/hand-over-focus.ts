/**
 * For an element that is about to disappear with the focus, such as a row or a chip: its first neighbour in the page
 * gets the focus. Otherwise the next Tab would begin at the top of the window.
 */
export function handOverFocus(leaving: Element, ...neighbours: (Element | null | undefined)[]): void {
  if (!leaving.contains(document.activeElement)) return;
  const isThere = (element: unknown): element is HTMLElement =>
    element instanceof HTMLElement && !leaving.contains(element);
  const next = neighbours.find(isThere);
  // After a mouse click the list doesn't scroll.
  const options = { preventScroll: !document.activeElement?.matches(":focus-visible") };
  next?.focus(options);
  // A button may only work again once the leaving one is gone.
  if (document.activeElement !== next) requestAnimationFrame(() => next?.focus(options));
}
