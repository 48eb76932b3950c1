import { useMediaQuery } from "./use-media-query";

/** Window widths below this many pixels get the layouts for small windows. So the style sheet's `md` says too. */
export const MOBILE_BREAKPOINT = 768;

export function useIsMobile(): boolean {
  return useMediaQuery({ max: MOBILE_BREAKPOINT });
}
