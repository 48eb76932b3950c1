/**
 * Reports whether the element can be seen: it is on screen, in a window that shows. Returns a function that stops
 * watching.
 */
export function watchActivity(element: Element, onChange: (isActive: boolean) => void): () => void {
  let isOnScreen = true;
  const tell = () => onChange(isOnScreen && document.visibilityState === "visible");
  const observer = new IntersectionObserver(([entry]) => {
    isOnScreen = entry?.isIntersecting ?? false;
    tell();
  });
  observer.observe(element);
  document.addEventListener("visibilitychange", tell);
  return () => {
    observer.disconnect();
    document.removeEventListener("visibilitychange", tell);
  };
}
