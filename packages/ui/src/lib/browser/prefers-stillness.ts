/** Whether the member asked the system for less motion. Components that draw the answer take `useMediaQuery`. */
export const prefersStillness = (): boolean => matchMedia("(prefers-reduced-motion: reduce)").matches;
