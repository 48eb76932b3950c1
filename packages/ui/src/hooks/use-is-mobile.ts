import { useMediaQuery } from "./use-media-query";

/** Window widths below this many pixels get the layouts for small windows. So the style sheet's `md` says too. */
export const MOBILE_BREAKPOINT = 768;

export function useIsMobile(): boolean {
  return useMediaQuery({ max: MOBILE_BREAKPOINT });
}

/** Below this, a sidebar would leave a page with details at its side too little: it lies over them while it is open. */
export const BESIDE_BREAKPOINT = 960;

export function useHasRoomBeside(): boolean {
  return useMediaQuery({ min: BESIDE_BREAKPOINT });
}
