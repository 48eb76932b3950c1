/**
 * Steps a zoom level along an ascending list, so 1.1 goes up to 1.25 or down to 1, and stops at
 * either end.
 */
export const DEFAULT_ZOOM = 1;

export const ZOOM_OPTIONS = [0.1, 0.25, 0.5, 0.75, 1, 1.25, 1.5, 2] as const;
export const MIN_ZOOM = ZOOM_OPTIONS[0];
export const MAX_ZOOM = 2;

export const nextZoom = (level: number) => ZOOM_OPTIONS.find((step) => step > level) ?? MAX_ZOOM;
export const previousZoom = (level: number) => ZOOM_OPTIONS.findLast((step) => step < level) ?? MIN_ZOOM;
export const zoomLabel = (level: number) => `${Math.round(level * 100)}%`;
