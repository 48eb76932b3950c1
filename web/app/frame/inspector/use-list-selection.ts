"use no memo"; // Nothing tells when the remembered item changes, so each render reads it again.

import { useQueryState } from "nuqs";
import { useEffect } from "react";
import { type ListSelectionKey, readListSelection, rememberListSelection } from "./list-selection-cookies";
import { useInspectorSelection } from "./use-inspector-selection";

/** The selected item of a list, kept in the address; a later visit begins with the item picked last. */
export function useListSelection(
  key: ListSelectionKey,
  defaultSelection: string,
): [selection: string, select: (id: string | null) => void] {
  const [picked, setPicked] = useQueryState(key);
  const selection = useInspectorSelection(picked, readListSelection(key) || defaultSelection);
  useEffect(() => {
    const remembered = readListSelection(key);
    const isWorthRemembering = Boolean(picked) || !remembered;
    if (selection && selection !== remembered && isWorthRemembering) rememberListSelection(key, selection);
  }, [key, picked, selection]);
  return [selection, (id) => void setPicked(id)];
}
