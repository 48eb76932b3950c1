import { Button, type ButtonProps } from "@velto/ui/components/button";
import {
  Combobox,
  ComboboxEmpty,
  ComboboxInput,
  ComboboxItem,
  ComboboxList,
  ComboboxPopup,
  type ComboboxPopupProps,
  ComboboxTrigger,
} from "@velto/ui/components/combobox";
import type { ReactElement, ReactNode } from "react";

export interface PickerOption {
  value: string;
  label: string;
  /** A short code that finds the option, too. */
  code?: string;
  icon?: ReactNode;
}

/** Longer lists take time to render, and nobody scrolls through them. A search finds all options. */
export const MOST_SHOWN = 300;

interface OptionPickerProps<Option extends PickerOption> extends Pick<ComboboxPopupProps, "side" | "align"> {
  /** For screen readers, which announce the button's text as the value. */
  label: string;
  /** Labels the search field; derived from `label` by default. */
  searchLabel?: string;
  placeholder: string;
  /** Shown in the list when nothing matches. */
  noneFound?: string;
  options: readonly Option[];
  /** If no option has this value, none is marked. */
  value: string | undefined;
  /** Called only when the value changes. */
  onValueChange: (value: Option["value"], option: Option) => void;
  button?: ButtonProps;
  /** Replaces the quiet button, for use in a field with its own label. */
  trigger?: ReactElement;
  /** Stands below the list. */
  footer?: ReactNode;
  /** The button's content. */
  children?: ReactNode;
}

/** A value as a quiet button, which opens a searchable list of options. */
export function OptionPicker<Option extends PickerOption>({
  label,
  searchLabel = `Search ${label.toLowerCase()}`,
  placeholder,
  noneFound = "No results found.",
  options,
  value,
  onValueChange,
  button,
  trigger,
  footer,
  children,
  side = "bottom",
  align = "start",
}: OptionPickerProps<Option>) {
  const chosen = options.find((option) => option.value === value) ?? null;
  return (
    <Combobox<Option>
      items={options}
      limit={MOST_SHOWN}
      value={chosen}
      onValueChange={(option) => {
        if (option && option.value !== value) onValueChange(option.value, option);
      }}
    >
      <ComboboxTrigger
        // Screen readers announce the button's content as its value. In a field, the field's label names it.
        aria-label={trigger ? undefined : label}
        render={trigger ?? <Button variant="ghost" size="sm" {...button} />}
      >
        {children}
      </ComboboxTrigger>
      <ComboboxPopup side={side} align={align} className="w-64">
        <ComboboxInput aria-label={searchLabel} placeholder={placeholder} showTrigger={false} />
        <ComboboxEmpty>{noneFound}</ComboboxEmpty>
        <ComboboxList>
          {(option: Option) => (
            <ComboboxItem key={option.value} value={option}>
              {option.icon}
              <span className="truncate">{option.label}</span>
            </ComboboxItem>
          )}
        </ComboboxList>
        {footer}
      </ComboboxPopup>
    </Combobox>
  );
}
