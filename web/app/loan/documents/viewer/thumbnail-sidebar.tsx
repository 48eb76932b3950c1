import { useScroll } from "@embedpdf/plugin-scroll/react";
import { type ThumbMeta, ThumbImg, ThumbnailsPane } from "@embedpdf/plugin-thumbnail/react";
import { Button } from "@velto/ui/components/button";
import { Cross } from "@velto/ui/components/icons/16px/cross";
import { cn } from "@velto/ui/lib/parts/cn";
import { atom, useAtom } from "jotai";

/** One for all documents: opened beside one, it stays for the next. */
export const docSidebarOpenAtom = atom(false);

/** The pages in small, over the left edge of the document. */
export function ThumbnailSidebar({ documentId }: { documentId: string }) {
  const [isOpen, setIsOpen] = useAtom(docSidebarOpenAtom);
  const { provides: scroll } = useScroll(documentId);
  return (
    <aside
      aria-label="Thumbnails"
      inert={!isOpen}
      className={cn(
        "absolute inset-y-0 left-0 z-20 overflow-hidden bg-sidebar transition-[width] duration-500 ease-smooth motion-reduce:transition-none",
        isOpen ? "w-64 border-r shadow-md" : "w-0",
      )}
    >
      <div className="flex h-full w-64 flex-col">
        <div className="flex justify-end border-b p-1.5">
          <Button variant="ghost" size="icon-sm" aria-label="Close thumbnails" onClick={() => setIsOpen(false)}>
            <Cross />
          </Button>
        </div>
        {isOpen && (
          <ThumbnailsPane key={documentId} documentId={documentId} className="mt-2 min-h-0 flex-1">
            {(thumbnail: ThumbMeta) => (
              <button
                key={thumbnail.pageIndex}
                type="button"
                aria-label={`Page ${thumbnail.pageIndex + 1}`}
                onClick={() => scroll?.scrollToPage({ pageNumber: thumbnail.pageIndex + 1, behavior: "smooth" })}
                className="absolute left-1/2 flex w-36 -translate-x-1/2 flex-col items-center justify-between rounded-lg bg-muted outline-none hover:bg-accent focus-visible:ring-2 focus-visible:ring-ring"
                style={{ top: thumbnail.top, height: thumbnail.wrapperHeight }}
              >
                <ThumbImg
                  documentId={documentId}
                  meta={thumbnail}
                  className="bg-white object-contain"
                  style={{ width: thumbnail.width, height: thumbnail.height }}
                />
                <span className="font-mono text-xs leading-4 text-muted-foreground">{thumbnail.pageIndex + 1}</span>
              </button>
            )}
          </ThumbnailsPane>
        )}
      </div>
    </aside>
  );
}
