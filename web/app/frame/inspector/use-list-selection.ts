"use no memo"; // Nothing tells when the remembered item changes, so each render reads it again.

import { useQueryState } from "nuqs";
import { useEffect } from "react";
import { type ListSelectionKey, readListSelection, rememberListSelection } from "./list-selection-cookies";
import { useInspectorSelection } from "./use-inspector-selection";

/**
 * The selected item of a list, kept in the address. A later visit begins with the item that the member picked last, unless
 * `isOver` says that its time has passed.
 */
export function useListSelection(
  key: ListSelectionKey,
  defaultSelection: string,
  isOver: (id: string) => boolean = () => false,
): [selection: string, select: (id: string | null) => void] {
  const [picked, setPicked] = useQueryState(key);
  const remembered = readListSelection(key);
  const selection = useInspectorSelection(picked, remembered && !isOver(remembered) ? remembered : defaultSelection);
  useEffect(() => {
    if (picked && picked !== readListSelection(key)) rememberListSelection(key, picked);
  }, [key, picked]);
  return [selection, (id) => void setPicked(id)];
}
