import { Loader } from "@velto/ui/components/loader";
import { useEffect, useRef } from "react";

interface LoadMoreProps {
  /** What is loading, for screen readers: "Loading loans". */
  label: string;
  canLoad: boolean;
  onLoad: () => void;
  /** Shown beside the spinner. */
  text?: string;
  /** How many pixels below the visible part of the list the next page is requested. */
  reach?: number;
}

/** Placed at the end of a list, it requests the next page when the member scrolls near. */
export function LoadMore({ label, text, canLoad, onLoad, reach = 300 }: LoadMoreProps) {
  const end = useRef<HTMLOutputElement>(null);
  // A new observer after each page, since an observer reports only changes: rows that went into a collapsed group leave
  // the end of the list in view. A page from the cache arrives without a change of `canLoad`.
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
      className="flex h-11 items-center justify-center gap-2 text-sm text-muted-foreground"
    >
      <Loader aria-hidden="true" />
      {text}
    </output>
  );
}
