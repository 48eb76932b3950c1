import { prefersStillness } from "@velto/ui/lib/browser/prefers-stillness";
import { useEffect, useLayoutEffect, useRef } from "react";

const layoutSelector = "[data-sequence-layout-id]";
const SLIDE = { duration: 240, easing: "cubic-bezier(0.23, 1, 0.32, 1)" };

interface Place {
  element: HTMLElement;
  id: string;
  x: number;
  y: number;
}

/** Positions of the marked elements, relative to the container. */
export function measureLayout(container: HTMLElement): Place[] {
  const origin = container.getBoundingClientRect();
  return [...container.querySelectorAll<HTMLElement>(layoutSelector)].map((element) => {
    const { left, top } = element.getBoundingClientRect();
    return { element, id: element.dataset["sequenceLayoutId"]!, x: left - origin.left, y: top - origin.top };
  });
}

/** Animates rows to their new places after a step was dropped. `stepOrder` changes with the order. */
export function useSequenceReorderAnimation(stepOrder: string) {
  const containerRef = useRef<HTMLDivElement>(null);
  const pending = useRef<{ stepOrder: string; places: Map<string, Place> }>(undefined);
  const running = useRef<Animation[]>([]);

  const cancelAnimation = () => {
    pending.current = undefined;
    for (const animation of running.current) animation.cancel();
    running.current = [];
  };
  const captureLayout = () => {
    if (!containerRef.current || prefersStillness()) return;
    const places = new Map(measureLayout(containerRef.current).map((place) => [place.id, place]));
    cancelAnimation();
    pending.current = { stepOrder, places };
  };

  useLayoutEffect(() => {
    const before = pending.current;
    if (!before || before.stepOrder === stepOrder || !containerRef.current) return;
    pending.current = undefined;
    if (prefersStillness()) return;
    for (const { element, id, x, y } of measureLayout(containerRef.current)) {
      const old = before.places.get(id);
      const [dx, dy] = old ? [old.x - x, old.y - y] : [0, 0];
      if (Math.abs(dx) < 0.5 && Math.abs(dy) < 0.5) continue;
      const animation = element.animate([{ transform: `translate(${dx}px, ${dy}px)` }, { transform: "none" }], SLIDE);
      animation.finished.catch(() => {});
      running.current.push(animation);
    }
  }, [stepOrder]);

  const cancel = useRef(cancelAnimation);
  useEffect(() => () => cancel.current(), []);
  return { containerRef, captureLayout, cancelAnimation };
}
