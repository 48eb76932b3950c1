import { menuItemClassName, menuPopupClassName } from "@velto/ui/components/menu";
import { cn } from "@velto/ui/lib/cn";
import { useEffect, useImperativeHandle, useState } from "react";
import { colorOf } from "@/lib/names/member-color";
import type { SuggestionListProps } from "./suggestion-list";
import { userMentionColorVariants } from "./user-mention-colors";

export interface MentionItem {
  id: string;
  name: string;
  imageUrl?: string;
}

export interface MentionAttributes {
  id: string;
  label: string;
  imageUrl?: string | undefined;
}

/** Members to choose from, beside the text. The keys come from the editor, which keeps the focus. */
export function UserMentionList({ items, command, editor, ref }: SuggestionListProps<MentionItem, MentionAttributes>) {
  const [shown, setShown] = useState({ items, index: 0 });
  if (shown.items !== items) setShown({ items, index: 0 });
  const { index } = shown;
  const highlight = (next: number) => setShown({ items, index: next });
  const choose = ({ id, name, imageUrl }: MentionItem) => command({ id, imageUrl, label: name });

  useImperativeHandle(ref, () => ({
    onKeyDown({ event }) {
      const current = items[index];
      if (!current) return false;
      if (event.key === "ArrowUp") highlight((index + items.length - 1) % items.length);
      else if (event.key === "ArrowDown") highlight((index + 1) % items.length);
      else if (event.key === "Enter") choose(current);
      else return false;
      return true;
    },
  }));

  // The letters typed after the trigger take the colour of whoever is highlighted.
  const highlighted = items[index]?.id;
  useEffect(() => {
    const classes = userMentionColorVariants[highlighted === undefined ? "gray" : colorOf(highlighted)].split(" ");
    const root = editor.view.dom;
    root.classList.add(...classes);
    return () => root.classList.remove(...classes);
  }, [editor, highlighted]);

  if (items.length === 0) return null;
  return (
    <div className={cn(menuPopupClassName, "grid min-w-44 grid-cols-[auto_1fr]")}>
      {items.map((item, position) => (
        <button
          key={item.id}
          type="button"
          tabIndex={-1}
          data-highlighted={position === index ? "true" : undefined}
          className={menuItemClassName}
          onMouseDown={(event) => event.preventDefault()}
          onPointerMove={() => position !== index && highlight(position)}
          onClick={() => choose(item)}
        >
          <span className="col-span-full truncate">{item.name}</span>
        </button>
      ))}
    </div>
  );
}
