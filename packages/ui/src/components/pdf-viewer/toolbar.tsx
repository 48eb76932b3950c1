import { CircleMinusIcon, CirclePlusIcon, PanelLeftIcon, RotateCcwIcon } from "lucide-react";
import type { ComponentProps, ReactNode } from "react";
import { cn } from "../../lib/parts/cn";
import { MAX_ZOOM, MIN_ZOOM, nextZoom, previousZoom, ZOOM_OPTIONS, zoomLabel } from "../../lib/pdf/zoom";
import { Button } from "../button";
import { Separator } from "../separator";
import { TooltipProvider } from "../tooltip";
import { PDFViewerFileActionsMenu } from "./file-actions-menu";
import { PDFViewerPageNumberControl } from "./page-number-control";
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from "./select";
import { ToolbarTooltip } from "./toolbar-tooltip";

export type PDFViewerToolbarProps = {
  /** From 1. */
  activePage: number;
  /** 0 without a document. */
  numPages: number;
  controlsDisabled: boolean;
  /** 1 is 100 %. */
  currentZoomLevel: number;
  downloadDisabled?: boolean;
  isPreparingDownload?: boolean;
  searchControl: ReactNode;
  showRotateControls: boolean;
  showDownload: boolean;
  showUpload: boolean;
  /** Controls of the host, after the search. */
  toolbarActions?: ReactNode;
  onToggleSidebar: () => void;
  onPageChange: (pageNumber: number) => void;
  onRotate: (direction: 1 | -1) => void;
  onZoomChange: (level: number) => void;
  onDownload?: () => void;
  onUploadFile: (file: File) => void;
};

/** An icon button whose name shows below it. */
export function ToolbarIconButton({ label, ...props }: ComponentProps<typeof Button> & { label: string }) {
  return (
    <ToolbarTooltip label={label}>
      <Button variant="ghost" size="icon-sm" aria-label={label} {...props} />
    </ToolbarTooltip>
  );
}

const Divider = () => <Separator orientation="vertical" className="my-1.5" />;

export function PDFViewerToolbar(props: PDFViewerToolbarProps) {
  const { controlsDisabled, downloadDisabled = controlsDisabled, showDownload, showUpload } = props;
  return (
    <TooltipProvider delay={0}>
      <div
        data-slot="pdf-viewer-toolbar"
        className="flex min-h-12 shrink-0 flex-wrap items-center justify-between gap-x-3 gap-y-1 border-b px-2 py-1.5"
      >
        <div className="flex items-center gap-1.5">
          <ToolbarIconButton label="Toggle thumbnails" disabled={controlsDisabled} onClick={props.onToggleSidebar}>
            <PanelLeftIcon aria-hidden data-slot="icon" />
          </ToolbarIconButton>
          <PDFViewerPageNumberControl {...props} />
        </div>
        <div className="ms-auto flex flex-wrap items-center justify-end gap-1">
          {props.showRotateControls && <RotateControls {...props} />}
          <ZoomControls {...props} />
          <Divider />
          {props.searchControl}
          {props.toolbarActions && (
            <>
              <Divider />
              {props.toolbarActions}
            </>
          )}
          {(showDownload || showUpload) && (
            <>
              <Divider />
              <PDFViewerFileActionsMenu {...props} downloadDisabled={downloadDisabled} />
            </>
          )}
        </div>
      </div>
    </TooltipProvider>
  );
}

const TURNS = [
  { direction: -1, label: "Rotate counterclockwise" },
  { direction: 1, label: "Rotate clockwise" },
] as const;

function RotateControls({ controlsDisabled, onRotate }: PDFViewerToolbarProps) {
  return (
    <>
      {TURNS.map(({ direction, label }) => (
        <ToolbarIconButton key={label} label={label} disabled={controlsDisabled} onClick={() => onRotate(direction)}>
          <RotateCcwIcon aria-hidden data-slot="icon" className={cn(direction === 1 && "-scale-x-100")} />
        </ToolbarIconButton>
      ))}
      <Divider />
    </>
  );
}

const ZOOM_ITEMS = ZOOM_OPTIONS.map((step) => ({ value: String(step), label: zoomLabel(step) }));

function ZoomControls({ controlsDisabled, currentZoomLevel, onZoomChange }: PDFViewerToolbarProps) {
  return (
    <>
      <ToolbarIconButton
        label="Zoom out"
        disabled={controlsDisabled || currentZoomLevel <= MIN_ZOOM}
        onClick={() => onZoomChange(previousZoom(currentZoomLevel))}
      >
        <CircleMinusIcon aria-hidden data-slot="icon" />
      </ToolbarIconButton>
      <Select
        items={ZOOM_ITEMS}
        modal={false}
        value={String(currentZoomLevel)}
        onValueChange={(step) => step && onZoomChange(Number(step))}
        disabled={controlsDisabled}
      >
        <SelectTrigger size="sm" aria-label="Zoom" className="w-21 tabular-nums">
          <SelectValue>{(level) => (level ? zoomLabel(Number(level)) : "Zoom")}</SelectValue>
        </SelectTrigger>
        <SelectContent alignItemWithTrigger={false}>
          {ZOOM_ITEMS.map(({ value, label }) => (
            <SelectItem key={value} value={value}>
              {label}
            </SelectItem>
          ))}
        </SelectContent>
      </Select>
      <ToolbarIconButton
        label="Zoom in"
        disabled={controlsDisabled || currentZoomLevel >= MAX_ZOOM}
        onClick={() => onZoomChange(nextZoom(currentZoomLevel))}
      >
        <CirclePlusIcon aria-hidden data-slot="icon" />
      </ToolbarIconButton>
    </>
  );
}
