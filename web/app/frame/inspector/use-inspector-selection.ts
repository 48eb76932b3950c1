import { createContext, use, useEffect } from "react";
import { useMediaQuery } from "@velto/ui/hooks/use-media-query";

/** Where the style sheet puts the inspector beside the page. */
const DESKTOP_QUERY = "(min-width: 48rem)";

export const useInspectorDesktop = (): boolean => useMediaQuery(DESKTOP_QUERY);

/** Tells the frame around page and inspector which record is open in the latter, picked or not. */
export const ShownRecordContext = createContext<(id: string) => void>(() => undefined);

/** Beside its list the inspector is never empty; in a narrow window it would cover the list unasked. */
export function useInspectorSelection(selection: string | null | undefined, defaultSelection = ""): string {
  const isDesktop = useInspectorDesktop();
  const shown = selection || (isDesktop ? defaultSelection : "");
  const tell = use(ShownRecordContext);
  useEffect(() => tell(shown), [tell, shown]);
  return shown;
}
