import { ZoomMode } from "@embedpdf/plugin-zoom";

interface ZoomItem {
  label: string;
  value: ZoomMode | number;
}

const FIT_ITEMS: ZoomItem[] = [
  { label: "Fit Page", value: ZoomMode.FitPage },
  { label: "Fit Width", value: ZoomMode.FitWidth },
  { label: "Fit Height", value: ZoomMode.Automatic },
];
const percent = (value: number): ZoomItem => ({ label: `${Math.round(value * 100)}%`, value });

export const ZOOM_ITEMS: ZoomItem[] = [...FIT_ITEMS, ...[0.25, 0.5, 0.75, 1, 1.25, 1.5, 2, 3, 4].map(percent)];

/** What the closed control shows: one of the items, or the zoom that the steps led to. */
export const shownZoom = (level: ZoomMode | number, inForce: number): ZoomItem | undefined =>
  ZOOM_ITEMS.find(({ value }) => value === level) ?? (level === inForce ? percent(inForce) : undefined);
