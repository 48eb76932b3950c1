import { BREAKPOINTS, useMediaQuery } from "./use-media-query";

/** Window widths below this many pixels get the layouts for small windows. */
export const MOBILE_BREAKPOINT = BREAKPOINTS.sm;

export function useIsMobile(): boolean {
  return useMediaQuery({ max: MOBILE_BREAKPOINT });
}
