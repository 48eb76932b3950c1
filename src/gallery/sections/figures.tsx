/*
 * Draws four figures in three themes, twelve in all, under one mount switch and one intensity
 * slider. Both settings live in the parent and apply to every figure, while the text a figure
 * reports through its callback is kept beside that figure.
 */
import { DeskCalendar } from "@/components/figures/desk-calendar";
import { DeskPhone } from "@/components/figures/desk-phone";
import type { FigureProps } from "@/components/figures/figure";
import { LoanFolder } from "@/components/figures/loan-folder";
import { ViewLayers } from "@/components/figures/view-layers";
import { type ComponentType, useState } from "react";
import type { GallerySection } from "../section";

const FIGURES = [DeskCalendar, LoanFolder, DeskPhone, ViewLayers];

/**
 * The callback is set after the spread, so it wins over an onRead passed in by the caller.
 */
function Captioned({ Figure, ...props }: { Figure: ComponentType<FigureProps> } & FigureProps) {
  // Stays empty until the figure first reports, and is lost when the Mounted box is cleared.
  const [caption, setCaption] = useState("");
  return (
    <div>
      <Figure {...props} onRead={setCaption} />
      <p className="text-center text-muted-foreground">
        {Figure.displayName}: {caption}
      </p>
    </div>
  );
}

/**
 * Clearing the box unmounts the figures instead of hiding them, so checking it again starts them
 * afresh. Display names serve as keys and must differ within a row.
 */
function Figures() {
  const [isShown, setShown] = useState(true);
  const [intensity, setIntensity] = useState(0.5);
  return (
    <div className="flex flex-col gap-6">
      <div className="flex items-center gap-6">
        <label className="flex items-center gap-2">
          <input type="checkbox" checked={isShown} onChange={(event) => setShown(event.target.checked)} /> Mounted
        </label>
        <label className="flex items-center gap-2">
          Intensity
          <input
            type="range"
            min={0}
            max={1}
            step={0.25}
            value={intensity}
            onChange={(event) => setIntensity(event.target.valueAsNumber)}
          />
        </label>
      </div>
      {isShown &&
        (["auto", "light", "dark"] as const).map((theme) => (
          <div key={theme} className="grid grid-cols-4 gap-4">
            {FIGURES.map((Figure) => (
              <Captioned key={Figure.displayName} Figure={Figure} theme={theme} intensity={intensity} />
            ))}
          </div>
        ))}
    </div>
  );
}

export const section: GallerySection = { title: "Figures", group: "Icons and Figures", Component: Figures };
