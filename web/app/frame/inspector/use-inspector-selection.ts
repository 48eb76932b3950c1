import { useMediaQuery } from "@velto/ui/hooks/use-media-query";

/** Where the style sheet puts the inspector beside the page. */
const DESKTOP_QUERY = "(min-width: 48rem)";

export const useInspectorDesktop = (): boolean => useMediaQuery(DESKTOP_QUERY);

/** Beside its list the inspector is never empty; in a narrow window it would cover the list unasked. */
export function useInspectorSelection(selection: string | null | undefined, defaultSelection = ""): string {
  const isDesktop = useInspectorDesktop();
  return selection || (isDesktop ? defaultSelection : "");
}
