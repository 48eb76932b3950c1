import { Field, FieldLabel } from "@velto/ui/components/field";
import { Select, SelectItem, SelectPopup, SelectTrigger, SelectValue } from "@velto/ui/components/select";
import type { ComponentProps, ReactNode } from "react";
import { FieldErrors, useFieldBinding } from "./binding";

export type SelectFieldItem = { label: string; value: string };

export type SelectFieldProps<Item extends SelectFieldItem> = Omit<
  ComponentProps<typeof Select<Item, false>>,
  "items" | "value" | "defaultValue" | "onValueChange" | "itemToStringValue" | "itemToStringLabel" | "children"
> & {
  className?: string;
  label: ReactNode;
  items: readonly Item[] | undefined;
  /** The text that the form stores; give the item's own value. */
  itemToStringValue: (item: Item) => string;
  itemToStringLabel?: (item: Item) => string;
  /** Stands before the item's label, such as an avatar. */
  getBeforeAddon?: (item: Item) => ReactNode;
  placeholder?: string;
};

export function SelectField<Item extends SelectFieldItem>({
  className,
  label,
  items = [],
  itemToStringValue,
  getBeforeAddon,
  placeholder = "",
  ...props
}: SelectFieldProps<Item>) {
  const { value, change, root } = useFieldBinding<string>();
  const selected = items.find((item) => item.value === value) ?? null;
  return (
    <Field {...root} className={className}>
      <FieldLabel>{label}</FieldLabel>
      <Select
        {...props}
        items={items}
        itemToStringValue={itemToStringValue}
        value={selected}
        onValueChange={(item: Item | null) => item && change(itemToStringValue(item))}
      >
        <SelectTrigger>
          <SelectValue placeholder={placeholder}>
            {(item: Item | null) =>
              item ? (
                <span className="flex min-w-0 items-center gap-2">
                  {getBeforeAddon?.(item)}
                  <span className="truncate">{item.label}</span>
                </span>
              ) : (
                placeholder
              )
            }
          </SelectValue>
        </SelectTrigger>
        <SelectPopup>
          {items.map((item) => (
            <SelectItem key={item.value} value={item}>
              <span className="flex items-center gap-2">
                {getBeforeAddon?.(item)}
                {item.label}
              </span>
            </SelectItem>
          ))}
        </SelectPopup>
      </Select>
      <FieldErrors />
    </Field>
  );
}
