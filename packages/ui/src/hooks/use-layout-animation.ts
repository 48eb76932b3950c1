import { useEffect, useRef } from "react";
import { prefersStillness } from "../lib/browser/prefers-stillness";

type Place = { left: number; top: number };

const TIMING = { duration: 250, easing: "cubic-bezier(0.22, 1, 0.36, 1)" };

/** Lets the children of the returned element glide when one is added, removed or moved. */
export function useLayoutAnimation<T extends HTMLElement>() {
  const ref = useRef<T>(null);
  useEffect(() => {
    const parent = ref.current;
    if (!parent) return;
    let places = new Map<Element, Place>();
    const measure = () =>
      new Map(
        [...parent.children].map((child) => {
          const { offsetLeft, offsetTop } = child as HTMLElement;
          return [child, { left: offsetLeft, top: offsetTop }] as const;
        }),
      );

    const glide = () => {
      const before = places;
      places = measure();
      if (prefersStillness()) return;
      for (const [child, now] of places) {
        const then = before.get(child);
        if (!then) {
          child.animate({ opacity: [0, 1] }, TIMING);
        } else if (then.left !== now.left || then.top !== now.top) {
          child.animate({ translate: [`${then.left - now.left}px ${then.top - now.top}px`, "0 0"] }, TIMING);
        }
      }
    };

    places = measure();
    const children = new MutationObserver(glide);
    children.observe(parent, { childList: true });
    // Wrapped text or a wider window also moves children; that is no reason to animate the next change from there.
    const size = new ResizeObserver(() => {
      places = measure();
    });
    size.observe(parent);
    return () => {
      children.disconnect();
      size.disconnect();
    };
  }, []);
  return ref;
}
