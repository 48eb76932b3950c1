import { Combobox } from "@base-ui/react/combobox";
import { useRef, useState } from "react";
import { bestFirst, isCodeOf } from "../lib/best-first";
import { returnToTrigger } from "../lib/return-to-trigger";
import { keepFromDoubleClick } from "../lib/stray-press";

type RootProps<Value, Multiple extends boolean | undefined, Item> = Combobox.Root.Props<Value, Multiple, Item>;

export type PickerProps<Value, Multiple extends boolean | undefined, Item> = RootProps<Value, Multiple, Item> & {
  /** For a list that adds or inserts something and holds no value: only Enter and a press do that. */
  isCommand?: boolean;
};

type ChangeDetails = Combobox.Root.ChangeEventDetails;

/** Escape closes a list or the dialog around it; it must not empty the field on the way. */
function isOfEscape(details: ChangeDetails): boolean {
  if (details.reason !== "escape-key") return false;
  details.cancel();
  details.allowPropagation();
  return true;
}

/** Whoever types on after a choice looks for another one. */
function selectChosen() {
  const input = document.activeElement;
  if (input instanceof HTMLInputElement && input.dataset["slot"] === "combobox-input") input.select();
}

const plainLabel = (item: unknown): string =>
  typeof item === "object" && item !== null && "label" in item ? String(item.label) : String(item);

/**
 * What a picker does with typed letters: the best match is highlighted, also when it comes late, and is taken by Enter and
 * by leaving the list in any way. Only Escape drops them.
 */
export function usePicker<Value, Multiple extends boolean | undefined, Item>({
  autoHighlight = true,
  isCommand = false,
  defaultOpen = false,
  onValueChange,
  onInputValueChange,
  onOpenChange,
  ...props
}: PickerProps<Value, Multiple, Item>) {
  const [isOpen, setIsOpen] = useState(defaultOpen);
  const [typed, setTyped] = useState("");
  const searched = useRef<HTMLInputElement>(null);
  const { contains } = Combobox.useFilter({ multiple: true });
  const { items, filter, filteredItems, itemToStringLabel = plainLabel, multiple } = props;
  const search = {
    items: Array.isArray(items) ? bestFirst(items, typed, itemToStringLabel) : items,
    filter: (item: Item, query: string, toLabel?: (item: Item) => string) =>
      isCodeOf(item, query) || contains(item, query, toLabel),
  };

  const takeMatch = () => {
    const match = document.getElementById(searched.current?.getAttribute("aria-activedescendant") ?? "");
    searched.current = null;
    // Among several values a press on a chosen one would take it away.
    if (match && !isCommand && !(multiple && match.ariaSelected === "true")) match.click();
  };

  const settings = {
    autoHighlight: autoHighlight && typed ? "always" : autoHighlight,
    open: isOpen,
    ...props,
    ...(filter === undefined && filteredItems === undefined && search),
    onValueChange: ((value, details) => {
      if (!isOfEscape(details)) onValueChange?.(value, details);
    }) satisfies typeof onValueChange,
    onOpenChange: (open: boolean, details: Combobox.Root.OpenChangeEventDetails) => {
      if (!open && details.reason !== "escape-key" && details.reason !== "item-press") takeMatch();
      keepFromDoubleClick(onOpenChange)(open, details);
      if (!details.isCanceled) setIsOpen(open);
      returnToTrigger(open, details);
    },
    onInputValueChange: (text: string, details: ChangeDetails) => {
      if (isOfEscape(details)) return;
      onInputValueChange?.(text, details);
      const isTyped = details.reason === "input-change" && text.trim() !== "";
      setTyped(isTyped ? text : "");
      searched.current = isTyped ? (details.event.target as HTMLInputElement) : null;
      if (details.reason === "item-press") requestAnimationFrame(selectChosen);
    },
  };
  return {
    settings: settings as RootProps<Value, Multiple, Item>,
    /** For a key that leaves the list: what the choice brings along is there before the focus moves on. */
    takeMatch,
    /** Opens the list at once, where the screen doesn't open it by itself. */
    open: props.open === undefined ? () => setIsOpen(true) : undefined,
  };
}
