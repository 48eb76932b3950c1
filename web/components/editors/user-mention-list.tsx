import { menuItemClassName, menuPopupClassName } from "@velto/ui/components/menu";
import { cn } from "@velto/ui/lib/parts/cn";
import { useEffect } from "react";
import { colorOf } from "@/lib/names/member-color";
import type { SuggestionListProps } from "./suggestion-list";
import { useSuggested } from "./use-suggested";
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

/** A list of members beside the text. The editor keeps the focus and passes its keys on. */
export function UserMentionList({ items, command, editor, ref }: SuggestionListProps<MentionItem, MentionAttributes>) {
  const choose = ({ id, name, imageUrl }: MentionItem) => command({ id, imageUrl, label: name });
  const { index, buttonProps } = useSuggested(items, choose, ref);

  // The typed letters take the colour of the highlighted member.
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
        <button key={item.id} {...buttonProps(item, position)} className={menuItemClassName}>
          <span className="col-span-full truncate">{item.name}</span>
        </button>
      ))}
    </div>
  );
}
