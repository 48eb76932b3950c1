import type { ReactNode } from "react";
import { cn } from "../../lib/parts/cn";
import { DEFAULT_ZOOM } from "../../lib/pdf/zoom";
import { MagnifyingGlass } from "../icons/16px/magnifying-glass";
import { Spinner } from "../spinner";
import { PDFViewerToolbar, ToolbarIconButton } from "./toolbar";

/** The frame of the viewer, with or without a document. */
export const frameClassName = "flex size-full min-h-0 flex-col overflow-hidden bg-background text-sm text-foreground";

/** Lies over the pages until there are any. */
export function PDFViewerLoadingSkeleton() {
  return (
    <div className="absolute inset-0 z-20 flex items-center justify-center bg-muted" aria-busy>
      <Spinner />
    </div>
  );
}

export type PDFViewerFallbackShellProps = {
  className?: string;
  defaultZoom?: number;
  errorMessage?: string;
  showDownload: boolean;
  showRotateControls: boolean;
  showToolbar: boolean;
  showUpload: boolean;
  state: "loading" | "error" | "empty";
  toolbarActions?: ReactNode;
  onUploadFile: (file: File) => void;
};

const nothing = () => {};

/** Stands where the viewer would while no document can be shown. */
export function PDFViewerFallbackShell({
  className,
  defaultZoom = DEFAULT_ZOOM,
  errorMessage = "Unable to load the PDF preview.",
  showToolbar,
  state,
  ...toolbar
}: PDFViewerFallbackShellProps) {
  return (
    <div data-slot="pdf-viewer" className={cn(frameClassName, className)}>
      {showToolbar && (
        <PDFViewerToolbar
          {...toolbar}
          activePage={1}
          numPages={0}
          controlsDisabled
          currentZoomLevel={defaultZoom}
          onPageChange={nothing}
          onRotate={nothing}
          onToggleSidebar={nothing}
          onZoomChange={nothing}
          searchControl={
            <ToolbarIconButton label="Search text" disabled>
              <MagnifyingGlass />
            </ToolbarIconButton>
          }
        />
      )}
      <div className="relative min-h-0 flex-1 bg-muted">
        {state === "loading" && <PDFViewerLoadingSkeleton />}
        {state === "error" && (
          <Layer>
            <p role="alert" className="text-muted-foreground">
              {errorMessage}
            </p>
          </Layer>
        )}
        {state === "empty" && (
          <Layer>
            <div className="flex max-w-sm flex-col gap-1 text-muted-foreground">
              <p className="font-medium text-foreground">Upload a PDF to preview</p>
              <p>
                Pass a PDF URL with the <code className="font-mono text-xs">src</code> prop or use the upload control.
              </p>
            </div>
          </Layer>
        )}
      </div>
    </div>
  );
}

const Layer = ({ children }: { children: ReactNode }) => (
  <div className="absolute inset-0 flex items-center justify-center bg-background p-6 text-center">{children}</div>
);
