import { useState } from "react";

/**
 * For saves of one thing that may overlap: only the newest may tell of its failure, since an older one no longer matters
 * to whoever has chosen anew.
 */
export function useNewest(): (save: Promise<unknown>, onFailure: (error: unknown) => void) => void {
  const [follow] = useState(() => {
    let newest: Promise<unknown> | undefined;
    return (save: Promise<unknown>, onFailure: (error: unknown) => void) => {
      newest = save;
      save.catch((error: unknown) => {
        if (newest === save) onFailure(error);
      });
    };
  });
  return follow;
}
