import { type ReactNode, type RefObject, useEffect, useLayoutEffect, useRef, useState } from "react";
import { cn } from "../../lib/parts/cn";
import { INLINE_THUMBNAIL_SIDEBAR_MIN_WIDTH } from "../../lib/pdf/thumbnails";

/** The width of the element that the reference is attached to; 0 until it was measured. */
export function useElementWidth(): [RefObject<HTMLDivElement | null>, number] {
  const element = useRef<HTMLDivElement>(null);
  const [width, setWidth] = useState(0);
  useLayoutEffect(() => {
    if (!element.current) return;
    const measured = element.current;
    // Nothing is told by the width of something hidden.
    const measure = () => setWidth((last) => measured.getBoundingClientRect().width || last);
    measure();
    const resizes = new ResizeObserver(measure);
    resizes.observe(measured);
    return () => resizes.disconnect();
  }, []);
  return [element, width];
}

export const useInlineThumbnailSidebar = (width: number) => width >= INLINE_THUMBNAIL_SIDEBAR_MIN_WIDTH;

/** Opening slides; closing and the first paint don't. */
function useMayMove() {
  const [mayMove, setMayMove] = useState(false);
  useEffect(() => {
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(() => setMayMove(true));
    });
    return () => cancelAnimationFrame(frame);
  }, []);
  return mayMove;
}

/** A column beside the pages, or a panel over them where there is no room. */
export function DocumentViewerThumbnailSidebar({
  children,
  className,
  inline,
  open,
}: {
  children?: ReactNode;
  className?: string;
  inline: boolean;
  open: boolean;
}) {
  const mayMove = useMayMove();
  return (
    <aside
      data-document-thumbnail-sidebar=""
      data-sidebar-mode={inline ? "inline" : "overlay"}
      data-sidebar-open={open}
      className={cn(
        "w-40 shrink-0 overflow-hidden border-r bg-sidebar text-sidebar-foreground",
        inline ? "relative" : "absolute inset-y-0 left-0 z-10 shadow-md",
        !open && "border-transparent",
        !open && (inline ? "-ml-40" : "pointer-events-none -translate-x-full shadow-none"),
        open && mayMove && "transition-[translate,margin-left,border-color] duration-200 ease-out",
        className,
      )}
    >
      {children}
    </aside>
  );
}
