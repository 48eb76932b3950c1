import { Puck, Render } from "@puckeditor/core";
import { Select, SelectItem, SelectPopup, SelectTrigger, SelectValue } from "@velto/ui/components/select";
import { cn } from "@velto/ui/lib/parts/cn";
import { type RefObject, use, useEffect, useRef, useState } from "react";
import { type LetterDocument, PAGE, resolveLetterPreview } from "../document/letter-document";
import { LetterDataContext, SheetListContext, SheetScaleContext } from "../sheet/letter-contexts";
import { canvasClassName } from "./designer-parts";
import { letterConfig, useLetterEditor } from "./letter-config";

const ZOOMS = [
  { value: "fit", label: "Fit to Width" },
  { value: "0.5", label: "50%" },
  { value: "0.75", label: "75%" },
  { value: "1", label: "100%" },
];

/** The scale at which the sheet fits into a canvas of this width, with some margin on both sides. */
export const getFitScale = (width: number): number => Math.min(1, Math.max(0.2, (width - 64) / PAGE.width));

/** Calls `tell` with the element's size whenever it changes. */
function useMeasure(element: RefObject<HTMLElement | null>, tell: (entry: ResizeObserverEntry) => void) {
  const told = useRef(tell);
  useEffect(() => {
    told.current = tell;
  });
  useEffect(() => {
    if (!element.current) return;
    const sizes = new ResizeObserver(([entry]) => entry && told.current(entry));
    sizes.observe(element.current);
    return () => sizes.disconnect();
  }, [element]);
}

function Preview() {
  const letter = useLetterEditor((editor) => editor.appState.data) as LetterDocument;
  const values = use(LetterDataContext)?.values ?? {};
  return <Render config={letterConfig} data={resolveLetterPreview(letter, values)} />;
}

interface ZoomSelectProps {
  zoom: string;
  scale: number;
  onZoomChange: (zoom: string) => void;
}

const ZoomSelect = ({ zoom, scale, onZoomChange }: ZoomSelectProps) => (
  <Select items={ZOOMS} value={zoom} onValueChange={(next) => next && onZoomChange(next)}>
    <SelectTrigger size="sm" aria-label="Canvas Zoom" className="bg-popover! w-auto! min-w-0! shadow-md">
      <SelectValue>
        {zoom === "fit" && "Fit · "}
        {Math.round(scale * 100)}%
      </SelectValue>
    </SelectTrigger>
    <SelectPopup side="top" alignItemWithTrigger={false}>
      {ZOOMS.map(({ value, label }) => (
        <SelectItem key={value} value={value}>
          {label}
        </SelectItem>
      ))}
    </SelectPopup>
  </Select>
);

interface LetterCanvasProps {
  preview: boolean;
  paperHeight: number;
  onPaperHeightChange: (height: number) => void;
}

/** The sheet is always laid out in full size and then scaled, so that zooming never changes a line break. */
export function LetterCanvas({ preview, paperHeight, onPaperHeightChange }: LetterCanvasProps) {
  const canvas = useRef<HTMLDivElement>(null);
  const sheet = useRef<HTMLDivElement>(null);
  const [zoom, setZoom] = useState("fit");
  const [fitScale, setFitScale] = useState(0.75);
  const [hasOpenList, setHasOpenList] = useState(false);
  const scale = zoom === "fit" ? fitScale : Number(zoom);
  useMeasure(canvas, ({ contentRect }) => setFitScale(getFitScale(contentRect.width)));
  useMeasure(sheet, ({ target }) => onPaperHeightChange((target as HTMLElement).offsetHeight));
  return (
    <div ref={canvas} className={cn(canvasClassName, "overflow-auto overscroll-contain")}>
      <div className="mx-auto" style={{ width: PAGE.width * scale, height: paperHeight * scale }}>
        <div
          ref={sheet}
          className={cn(
            "letter-sheet relative origin-top-left bg-white shadow-md ring-1 ring-black/5",
            hasOpenList && "z-10",
          )}
          style={{ width: PAGE.width, transform: `scale(${scale})` }}
        >
          <SheetListContext value={setHasOpenList}>
            <SheetScaleContext value={scale}>{preview ? <Preview /> : <Puck.Preview />}</SheetScaleContext>
          </SheetListContext>
        </div>
      </div>
      <div className="sticky bottom-4 left-0 mt-6 mb-4 flex justify-center">
        <ZoomSelect zoom={zoom} scale={scale} onZoomChange={setZoom} />
      </div>
    </div>
  );
}
