import type { Select as SelectPrimitive } from "@base-ui/react/select";
import { Children, isValidElement, type ReactNode } from "react";
import { Select, SelectItem, SelectPopup, SelectTrigger, SelectValue } from "./select";

type RootProps<Value> = Omit<SelectPrimitive.Root.Props<Value>, "items" | "multiple">;

export type ListboxProps<Value> = RootProps<Value> & {
  size?: "sm" | "default";
  /** How the trigger shows the chosen value, in place of its option's text. */
  renderValue?: (value: Value) => ReactNode;
  placeholder?: string;
  "aria-label"?: string;
  /** The options, directly in it: the trigger takes its text from them. */
  children?: ReactNode;
};

interface OptionProps {
  value?: unknown;
  children?: ReactNode;
}

/** One of a few fixed values, for a field of a form. A `Select` is put together by the screen. */
export function Listbox<Value>({
  size = "default",
  renderValue,
  placeholder = "Select an option",
  "aria-label": label,
  children,
  ...props
}: ListboxProps<Value>) {
  const items = Children.toArray(children).flatMap((option) =>
    isValidElement<OptionProps>(option) ? [{ value: option.props.value as Value, label: option.props.children }] : [],
  );
  return (
    <Select<Value> {...(props as RootProps<Value>)} items={items}>
      <SelectTrigger
        data-slot="control"
        aria-label={label}
        size={size}
        className="min-w-24! data-disabled:border-border! data-disabled:opacity-50!"
      >
        <SelectValue placeholder={placeholder}>
          {renderValue && ((value: Value | null) => (value === null ? placeholder : renderValue(value)))}
        </SelectValue>
      </SelectTrigger>
      <SelectPopup sideOffset={8}>{children}</SelectPopup>
    </Select>
  );
}

export function ListboxOption({ className, ...props }: Parameters<typeof SelectItem>[0]) {
  return <SelectItem data-slot="listbox-option" className={className} {...props} />;
}
