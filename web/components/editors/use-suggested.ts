import { type MouseEvent, type Ref, useImperativeHandle, useState } from "react";
import type { SuggestionListKeys } from "./suggestion-list";

/** The highlighted item of a suggestion list, chosen by the pointer or by keys that the editor passes on. */
export function useSuggested<Item>(
  items: readonly Item[],
  choose: (item: Item) => void,
  ref: Ref<SuggestionListKeys> | undefined,
) {
  const [shown, setShown] = useState({ items, index: 0 });
  if (shown.items !== items) setShown({ items, index: 0 });
  const { index } = shown;
  const highlight = (next: number) => setShown({ items, index: next });

  useImperativeHandle(ref, () => ({
    onKeyDown({ event }) {
      const current = items[index];
      if (!current) return false;
      if (event.key === "ArrowUp") highlight((index + items.length - 1) % items.length);
      else if (event.key === "ArrowDown") highlight((index + 1) % items.length);
      else if (event.key === "Enter" || (event.key === "Tab" && !event.shiftKey)) choose(current);
      else return false;
      return true;
    },
  }));

  const buttonProps = (item: Item, position: number) => ({
    type: "button" as const,
    tabIndex: -1,
    "data-highlighted": position === index ? "true" : undefined,
    onMouseDown: (event: MouseEvent) => event.preventDefault(),
    onPointerMove: () => position !== index && highlight(position),
    onClick: () => choose(item),
  });
  return { index, buttonProps };
}
