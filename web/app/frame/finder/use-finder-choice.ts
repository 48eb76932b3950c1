import { type KeyboardEvent, type MouseEvent, useEffect, useEffectEvent, useState } from "react";
import type { FinderItem } from "./finder-items";

interface FinderChoice {
  items: readonly FinderItem[];
  /** More may still come on top. */
  isSearching: boolean;
  choose: (item: FinderItem) => void;
}

/**
 * Which entry Enter opens. The first one, whatever comes on top, until the member points at another: that one stays
 * pointed at while others arrive around it. Enter during the search opens what it finds.
 */
export function useFinderChoice({ items, isSearching, choose }: FinderChoice) {
  const [pointedAt, setPointedAt] = useState<string>();
  const [isAwaited, setAwaited] = useState(false);
  const isPointed = items.some(({ href }) => href === pointedAt);
  const highlighted = isPointed ? items.find(({ href }) => href === pointedAt) : items[0];

  const answer = useEffectEvent(() => {
    if (highlighted) choose(highlighted);
  });
  useEffect(() => {
    if (isAwaited && !isSearching) answer();
  }, [isAwaited, isSearching]);

  const step = (by: number) => {
    const index = items.findIndex((item) => item === highlighted);
    setPointedAt(items.at((index + by) % items.length)?.href);
  };

  return {
    highlighted,
    /** For another text, and when the finder closes. */
    reset: () => {
      setPointedAt(undefined);
      setAwaited(false);
    },
    handleKey: (event: KeyboardEvent) => {
      if (event.nativeEvent.isComposing) return;
      if (event.key === "ArrowDown") step(1);
      else if (event.key === "ArrowUp") step(-1);
      else if (event.key !== "Enter") return;
      else if (isSearching && !isPointed) setAwaited(true);
      else if (highlighted) choose(highlighted);
      event.preventDefault();
    },
    rowHandlers: (item: FinderItem) => ({
      onMouseMove: ({ movementX, movementY }: MouseEvent) => {
        // Rows that move under a resting pointer tell of a movement too.
        if (movementX !== 0 || movementY !== 0) setPointedAt(item.href);
      },
      onClick: ({ detail }: MouseEvent) => {
        // An item that has just moved under the resting pointer isn't the one that the member aimed at.
        if (detail === 0 || item === highlighted) choose(item);
        else setPointedAt(item.href);
      },
    }),
  };
}
