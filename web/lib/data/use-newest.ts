import { useState } from "react";

/** `thing` says what is saved, where one screen saves several things. */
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
 * For saves of the same thing that may overlap: only the newest one reports its failure, since the member has replaced
 * the older ones.
 */
export const useNewest = (): FollowSave => useState(createNewest)[0];
