import { FileText16 } from "@velto/ui/components/icons/16px/file-text";
import { cn } from "@velto/ui/lib/parts/cn";
import type { ComponentProps, ReactNode } from "react";

/** The designer's frame, also while it loads. Its panels collapse according to its own width, not the window's. */
export const DesignerFrame = ({ className, ...props }: ComponentProps<"div">) => (
  <div
    className={cn("group/designer @container/designer flex h-full min-h-0 flex-1 flex-col overflow-hidden", className)}
    {...props}
  />
);

export const DesignerToolbar = ({ children }: { children: ReactNode }) => (
  <header className="flex min-h-15 shrink-0 items-center justify-between gap-x-4 gap-y-2 border-y px-4 py-2 @max-[760px]/designer:flex-wrap">
    <div className="flex items-center gap-2.5">
      <span className="bg-muted text-muted-foreground flex size-8 items-center justify-center rounded-lg">
        <FileText16 className="size-4" />
      </span>
      <span className="text-sm font-medium whitespace-nowrap">Letter Template</span>
    </div>
    <div className="flex items-center gap-1.5 @max-[760px]/designer:flex-wrap">{children}</div>
  </header>
);

/** A fine grid of dots around the sheet. */
export const canvasClassName =
  "min-w-0 flex-1 bg-muted/60 bg-[radial-gradient(var(--border-strong)_0.75px,transparent_0.75px)] bg-size-[12px_12px] px-6 pt-7 @min-[760px]/designer:px-8";

const SIDES = {
  blocks:
    "left-0 border-r group-data-[panel=blocks]/designer:flex @min-[760px]/designer:static @min-[760px]/designer:flex @min-[760px]/designer:shadow-none",
  design:
    "right-0 border-l group-data-[panel=design]/designer:flex @min-[1100px]/designer:static @min-[1100px]/designer:flex @min-[1100px]/designer:shadow-none",
};

/** Beside the canvas if there is room; otherwise it covers the canvas while it is open. */
export const DesignerPanel = ({ side, ...props }: ComponentProps<"aside"> & { side: keyof typeof SIDES }) => (
  <aside
    className={cn("bg-background absolute inset-y-0 z-20 hidden w-56 shrink-0 flex-col shadow-lg", SIDES[side])}
    {...props}
  />
);

export const DesignerStatus = ({ children }: { children: ReactNode }) => (
  <footer className="text-muted-foreground flex min-h-7 shrink-0 items-center justify-between gap-x-4 border-t px-4 text-[10px] @max-[760px]/designer:flex-wrap">
    {children}
  </footer>
);
