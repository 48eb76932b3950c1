/*
 * Draws a still picture of the letter designer to show while the company's records load. It reuses
 * the designer's own frame, toolbar, panels and status bar and fills them with grey bars, with the
 * block library on the left of the markup, the sheet between and the style panel last. Nothing
 * here takes properties or holds state. Screen readers get a single status line, since the frame
 * itself is hidden from them.
 */
import { Skeleton } from "@velto/ui/components/block-skeleton";
import { FileBend16 } from "@velto/ui/components/icons/16px/file-bend";
import { Separator } from "@velto/ui/components/separator";
import { cn } from "@velto/ui/lib/parts/cn";
import { Paintbrush } from "lucide-react";
import { preloadable } from "@/lib/data/preloadable";
import {
  canvasClassName,
  DesignerFrame,
  DesignerPanel,
  DesignerStatus,
  DesignerToolbar,
} from "./designer/designer-parts";

/**
 * Widths of the block names' bars, one card for each. They also serve as React keys, so no width
 * may appear twice. Class names are written out whole because Tailwind finds them by scanning the
 * source, and wouldn't see names put together from pieces.
 */
const CARDS = ["w-20", "w-24", "w-18", "w-16", "w-10", "w-22"];
/**
 * Lines of a paragraph, with shorter ones at the end. "w-full" occurs twice, which is why the
 * sheet uses the index as the key here.
 */
const LINES = ["w-full", "w-11/12", "w-full", "w-4/5", "w-3/5"];
/**
 * Shared by the sheet and the style panel: both draw four items. The sheet uses the widths just as
 * keys, the panel also for its labels. Keep them distinct.
 */
const FIELDS = ["w-20", "w-24", "w-18", "w-22"];

const Library = () => (
  <DesignerPanel side="blocks">
    <div className="flex flex-col gap-3 p-3">
      <div className="bg-muted text-muted-foreground flex h-8 items-center rounded-full text-sm font-medium">
        <span className="flex-1 text-center">Blocks</span>
        <span className="flex-1 text-center">Layers</span>
      </div>
      <Skeleton className="h-7 w-full rounded-lg" />
      {CARDS.map((width) => (
        <div key={width} className="flex h-11 items-center gap-2.5 rounded-lg border px-1.5">
          <Skeleton className="size-8" />
          <Skeleton className={`h-3 ${width}`} />
        </div>
      ))}
    </div>
  </DesignerPanel>
);

/**
 * The page keeps the proportions of US Letter, 17 to 22 being the same as 8.5 to 11. Its greatest
 * width is 204 steps of a quarter rem, 816 pixels at the usual root size, which equals PAGE.width.
 * Changing one without the other makes the sheet jump when the designer appears.
 */
const Sheet = () => (
  <div className={cn(canvasClassName, "flex flex-col items-center overflow-hidden")}>
    <div className="flex aspect-17/22 w-full max-w-204 shrink-0 flex-col gap-4 bg-white p-[8%] shadow-md ring-1 ring-black/5 **:data-[slot=skeleton]:bg-black/8">
      <Skeleton className="mb-4 h-8 w-2/3" />
      {LINES.map((width, index) => (
        <Skeleton key={index} className={`h-3 ${width}`} />
      ))}
      <div className="mt-4 grid grid-cols-2 gap-4">
        {FIELDS.map((width) => (
          <Skeleton key={width} className="h-14" />
        ))}
      </div>
    </div>
    <Skeleton className="bg-popover absolute bottom-4 h-7 w-24 rounded-lg shadow-md" />
  </div>
);

/**
 * Headings and the paper format are real text because they don't depend on the records; just the
 * settings below are bars.
 */
const Inspector = () => (
  <DesignerPanel side="design">
    <header className="flex h-12 items-center gap-2 border-b px-4 text-sm font-medium">
      <Paintbrush className="text-muted-foreground size-4" />
      Letter Style
    </header>
    <div className="flex flex-col gap-5 p-4">
      <div className="flex items-center gap-2.5 rounded-lg border p-2.5">
        <FileBend16 className="text-muted-foreground size-5" />
        <div>
          <p className="text-sm/4 font-medium">US Letter</p>
          <p className="text-muted-foreground text-xs">8.5 × 11 in · Portrait</p>
        </div>
      </div>
      {FIELDS.map((width) => (
        <div key={width} className="flex flex-col gap-2">
          <Skeleton className={`h-3 ${width}`} />
          <Skeleton className="h-7 w-full rounded-lg" />
        </div>
      ))}
    </div>
  </DesignerPanel>
);

/** The designer while the company's records load. */
export const LetterEditorSkeleton = preloadable(function LetterEditorSkeleton() {
  // The status text must stay outside the frame: inside, aria-hidden would silence it.
  return (
    <>
      <span role="status" className="sr-only">
        Loading pre-approval letter…
      </span>
      <DesignerFrame aria-busy aria-hidden>
        <DesignerToolbar>
          <Skeleton className="h-7 w-25 rounded-4xl" />
          <Skeleton className="size-7" />
          <Skeleton className="size-7" />
          <Separator orientation="vertical" className="mx-1 h-5 self-center" />
          <Skeleton className="h-7 w-20 rounded-4xl @min-[760px]/designer:hidden" />
          <Skeleton className="h-7 w-20 rounded-4xl @min-[1100px]/designer:hidden" />
          <Skeleton className="h-7 w-22 rounded-4xl" />
          <Skeleton className="size-7" />
        </DesignerToolbar>
        <div className="relative flex min-h-0 flex-1">
          <Library />
          <Sheet />
          <Inspector />
        </div>
        <DesignerStatus>
          <Skeleton className="h-2.5 w-16" />
          <Skeleton className="h-2.5 w-22" />
        </DesignerStatus>
      </DesignerFrame>
    </>
  );
});
