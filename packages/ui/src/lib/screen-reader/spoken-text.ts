/** The words of an element without what is only for the eye, such as initials or the star of a required field. */
export function spokenText(element: Element): string {
  const copy = element.cloneNode(true) as Element;
  for (const mark of copy.querySelectorAll("[aria-hidden=true]")) mark.remove();
  return copy.textContent.trim();
}
