import { Loader } from "@velto/ui/components/loader";
import { useEffect, useRef } from "react";

interface LoadMoreProps {
  /** What comes, for screen readers while it does: "Loading loans". */
  label: string;
  canLoad: boolean;
  onLoad: () => void;
  /** How many pixels below the visible part of the list count as near. */
  reach?: number;
}

/** Stands at the end of a list and asks for more as soon as that comes near. */
export function LoadMore({ label, canLoad, onLoad, reach = 300 }: LoadMoreProps) {
  const end = useRef<HTMLOutputElement>(null);
  // A new observer after each page, for which there is another `onLoad`: rows that went into a closed group leave the end
  // in view, and only a change of that would be reported. A page that was known already comes while `canLoad` stays.
  useEffect(() => {
    if (!canLoad) return;
    const root = end.current!.closest("[data-slot=scroll-area-viewport], [role=menu]");
    const observer = new IntersectionObserver(
      (entries) => {
        if (entries.some((entry) => entry.isIntersecting)) onLoad();
      },
      { root, rootMargin: `0px 0px ${reach}px` },
    );
    observer.observe(end.current!);
    return () => observer.disconnect();
  }, [canLoad, onLoad, reach]);
  return (
    <output
      ref={end}
      aria-label={canLoad ? undefined : label}
      className="flex h-11 items-center justify-center text-muted-foreground"
    >
      <Loader aria-hidden="true" />
    </output>
  );
}
