import { useState } from "react";

/** `thing` names what is saved where one screen saves several things. */
type FollowSave = (save: Promise<unknown>, onFailure: (error: unknown) => void, thing?: string) => void;

export function createNewest(): FollowSave {
  const newest = new Map<string, Promise<unknown>>();
  return (save, onFailure, thing = "") => {
    newest.set(thing, save);
    save.catch((error: unknown) => {
      if (newest.get(thing) === save) onFailure(error);
    });
  };
}

/**
 * For saves of one thing that may overlap: only the newest may tell of its failure, since an older one no longer matters
 * to whoever has chosen anew.
 */
export const useNewest = (): FollowSave => useState(createNewest)[0];
