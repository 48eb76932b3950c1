/** Cleared after a while, so that a member who reads the page line by line doesn't find old news at its end. */
const LIFETIME = 10_000;
/** Screen readers ignore text that was in a region when the region was added. */
const HEAD_START = 100;

let region: HTMLElement | undefined;

function openRegion(): HTMLElement {
  const element = document.createElement("div");
  element.ariaLive = "polite";
  element.className = "sr-only";
  document.body.append(element);
  return element;
}

/**
 * Has screen readers say once what others see at a glance: another page, a call that rings, an answer. A sentence that stands
 * on the page gets `role="status"` or "alert" instead.
 */
export function announce(text: string): void {
  if (!region?.isConnected) region = openRegion();
  const line = document.createElement("p");
  line.textContent = text;
  setTimeout(() => region!.append(line), HEAD_START);
  setTimeout(() => line.remove(), LIFETIME);
}
