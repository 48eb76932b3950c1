/**
 * Keeps toasts above an element at the window's foot, such as the field in which one wants to go on after a failure:
 * `<div ref={toastsAbove}>`.
 */
export function toastsAbove(element: HTMLElement | null): (() => void) | undefined {
  if (!element) return;
  const { style } = document.documentElement;
  const observer = new ResizeObserver(() => style.setProperty("--toast-rise", `${element.offsetHeight}px`));
  observer.observe(element);
  return () => {
    observer.disconnect();
    style.removeProperty("--toast-rise");
  };
}
