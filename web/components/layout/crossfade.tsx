import { prefersStillness } from "@velto/ui/lib/browser/prefers-stillness";
import { type ReactNode, useLayoutEffect, useRef } from "react";
import { preloadable } from "@/lib/data/preloadable";

const TIMING = { duration: 150, easing: "cubic-bezier(0.32, 0.72, 0, 1)" };

interface CrossfadeProps {
  /** Marks the area, for styles and tests. */
  name: string;
  /** What is shown: another one fades in while the one before fades out. */
  id: string;
  children?: ReactNode;
}

/** The new content is there at once and can be used; only the look of the old one stays for a moment. */
export const Crossfade = preloadable(function Crossfade({ name, id, children }: CrossfadeProps) {
  return (
    <div data-crossfade={name} className="relative flex flex-1 flex-col">
      <Content key={id}>{children}</Content>
    </div>
  );
});

function Content({ children }: { children?: ReactNode }) {
  const ref = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const content = ref.current!;
    const area = content.parentElement!;
    const isStill = prefersStillness();
    if (!isStill && area.querySelector(":scope > [data-leaving]")) content.animate({ opacity: [0, 1] }, TIMING);
    return () => {
      if (!isStill) showLeaving(content, area);
    };
  }, []);
  return (
    <div ref={ref} className="flex flex-1 flex-col">
      {children}
    </div>
  );
}

/** Lays a picture of what is about to be removed over what comes, in the place where it was seen. */
function showLeaving(content: HTMLElement, area: HTMLElement): void {
  const picture = document.createElement("div");
  picture.dataset["leaving"] = "";
  picture.inert = true;
  picture.ariaHidden = "true";
  picture.className = "pointer-events-none absolute inset-0 overflow-clip";
  const copy = content.cloneNode(true) as HTMLElement;
  copy.style.marginTop = `${-(area.closest("[data-slot=scroll-area-viewport]")?.scrollTop ?? 0)}px`;
  picture.append(copy);
  area.append(picture);
  void picture.animate({ opacity: [1, 0] }, { ...TIMING, fill: "forwards" }).finished.finally(() => picture.remove());
}
