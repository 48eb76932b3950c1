import { useState } from "react";

/** `thing` names what is saved where one screen saves several things. */
export type FollowSave = (save: Promise<unknown>, onFailure: (error: unknown) => void, thing?: string) => void;

/**
 * For saves of one thing that may overlap: only the newest may tell of its failure, since an older one no longer matters
 * to whoever has chosen anew.
 */
export function useNewest(): FollowSave {
  const [follow] = useState(() => {
    const newest = new Map<string, Promise<unknown>>();
    const followSave: FollowSave = (save, onFailure, thing = "") => {
      newest.set(thing, save);
      save.catch((error: unknown) => {
        if (newest.get(thing) === save) onFailure(error);
      });
    };
    return followSave;
  });
  return follow;
}
