/** Somebody asked the system for less motion. For an answer that is drawn, take `useMediaQuery`. */
export const prefersStillness = (): boolean => matchMedia("(prefers-reduced-motion: reduce)").matches;
