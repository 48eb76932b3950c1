import { type ComponentProps, createContext, type ReactNode, type Ref, use, useLayoutEffect, useRef } from "react";
import { cn } from "../../lib/parts/cn";
import { ScrollArea } from "../fade-scroll-area";

export const DEFAULT_SCROLL_AREA_VIEWPORT_SELECTOR = '[data-slot="scroll-area-viewport"]';

export type ResolveScrollAreaViewport = (container: HTMLElement) => HTMLElement | null;

export const resolveDefaultScrollAreaViewport: ResolveScrollAreaViewport = (container) =>
  container.querySelector<HTMLElement>(DEFAULT_SCROLL_AREA_VIEWPORT_SELECTOR);

/** How the scrolling element is found inside a scroll area. */
export const PDFViewerScrollAreaResolverContext = createContext(resolveDefaultScrollAreaViewport);

/** Hands a value to a reference of either kind. */
export function setPdfViewerRef<Value>(ref: Ref<Value> | undefined, value: Value | null): void {
  if (typeof ref === "function") ref(value);
  else if (ref) ref.current = value;
}

export type PDFViewerScrollAreaProps = {
  children: ReactNode;
  className?: string;
  viewportClassName?: string;
  /** Attributes of the element that holds the content. */
  viewportProps?: ComponentProps<"div">;
  /** Receives the element that scrolls. */
  viewportRef?: Ref<HTMLElement>;
};

export function PDFViewerScrollArea({
  children,
  className,
  viewportClassName,
  viewportProps,
  viewportRef,
}: PDFViewerScrollAreaProps) {
  const container = useRef<HTMLDivElement>(null);
  const resolveViewport = use(PDFViewerScrollAreaResolverContext);

  // In the layout phase, so that a parent that registers the viewport finds it in the same commit.
  useLayoutEffect(() => {
    const viewport = container.current && resolveViewport(container.current);
    if (!viewport) {
      console.error(
        `PDFViewer could not resolve the scroll viewport. Add ${DEFAULT_SCROLL_AREA_VIEWPORT_SELECTOR} to your ScrollArea viewport or pass resolveScrollAreaViewport.`,
      );
      return;
    }
    setPdfViewerRef(viewportRef, viewport);
    return () => setPdfViewerRef(viewportRef, null);
  }, [resolveViewport, viewportRef]);

  return (
    <div ref={container} data-slot="pdf-viewer-scroll-area" className={cn("size-full min-h-0", className)}>
      <ScrollArea className="size-full">
        <div
          data-slot="pdf-viewer-scroll-content"
          {...viewportProps}
          className={cn("min-h-full", viewportProps?.className, viewportClassName)}
        >
          {children}
        </div>
      </ScrollArea>
    </div>
  );
}
