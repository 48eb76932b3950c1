import type { TemplateTagField } from "@velto/definitions/template-tags";
import { toTemplateTagAttrs } from "@velto/definitions/template-tags";
import { menuItemClassName, menuPopupClassName } from "@velto/ui/components/menu";
import { cn } from "@velto/ui/lib/cn";
import { useImperativeHandle, useState } from "react";
import type { SuggestionListProps } from "../suggestion-list";
import { getTemplateTagLabel } from "./template-tag-label";

export type TemplateTagAttributes = ReturnType<typeof toTemplateTagAttrs>;

/** Fields to choose from, beside the text. */
export function TemplateTagList({
  items,
  command,
  ref,
}: Omit<SuggestionListProps<TemplateTagField, TemplateTagAttributes>, "editor">) {
  const [shown, setShown] = useState({ items, index: 0 });
  if (shown.items !== items) setShown({ items, index: 0 });
  const { index } = shown;
  const highlight = (next: number) => setShown({ items, index: next });
  const choose = (field: TemplateTagField) => command(toTemplateTagAttrs(field));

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

  return (
    <div className={cn(menuPopupClassName, "flex max-h-72 w-56 flex-col overflow-y-auto")}>
      {items.length === 0 && <p className="px-2.5 py-2 text-muted-foreground">No matching fields</p>}
      {items.map((field, position) => (
        <button
          key={field.id}
          ref={(button) => {
            if (position === index) button?.scrollIntoView({ block: "nearest" });
          }}
          type="button"
          tabIndex={-1}
          data-highlighted={position === index ? "true" : undefined}
          className={cn(menuItemClassName, "flex h-auto shrink-0 flex-col items-start gap-0 py-1.5")}
          onMouseDown={(event) => event.preventDefault()}
          onPointerMove={() => position !== index && highlight(position)}
          onClick={() => choose(field)}
        >
          <span className="max-w-full truncate">{getTemplateTagLabel(field)}</span>
          <span className="text-xs text-muted-foreground">{field.group}</span>
        </button>
      ))}
    </div>
  );
}
