import { type TemplateTagField, toTemplateTagAttrs } from "@velto/definitions/template-tags";
import { menuItemClassName, menuPopupClassName } from "@velto/ui/components/menu";
import { cn } from "@velto/ui/lib/parts/cn";
import type { SuggestionListProps } from "../suggestion-list";
import { useSuggested } from "../use-suggested";
import { getTemplateTagLabel } from "./template-tag-label";

export type TemplateTagAttributes = ReturnType<typeof toTemplateTagAttrs>;

/** A list of fields beside the text. */
export function TemplateTagList({
  items,
  command,
  ref,
}: Omit<SuggestionListProps<TemplateTagField, TemplateTagAttributes>, "editor">) {
  const choose = (field: TemplateTagField) => command(toTemplateTagAttrs(field));
  const { index, buttonProps } = useSuggested(items, choose, ref);

  return (
    <div className={cn(menuPopupClassName, "flex max-h-72 w-56 flex-col overflow-y-auto")}>
      {items.length === 0 && <p className="px-2.5 py-2 text-muted-foreground">No matching fields</p>}
      {items.map((field, position) => (
        <button
          key={field.id}
          ref={(button) => {
            if (position === index) button?.scrollIntoView({ block: "nearest" });
          }}
          {...buttonProps(field, position)}
          className={cn(menuItemClassName, "flex h-auto shrink-0 flex-col items-start gap-0 py-1.5")}
        >
          <span className="max-w-full truncate">{getTemplateTagLabel(field)}</span>
          <span className="text-xs text-muted-foreground">{field.group}</span>
        </button>
      ))}
    </div>
  );
}
