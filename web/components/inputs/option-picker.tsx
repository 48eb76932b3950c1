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
  /** A short name by which it is found as well. */
  code?: string;
  icon?: ReactNode;
}

/** More than anybody scrolls through, and fewer than take time to draw. A search finds all others. */
export const MOST_SHOWN = 300;

interface OptionPickerProps<Option extends PickerOption> extends Pick<ComboboxPopupProps, "side" | "align"> {
  /** For screen readers, which read what the button shows as its value. */
  label: string;
  /** Names the search field; by default after the label. */
  searchLabel?: string;
  placeholder: string;
  /** Stands in the list when nothing matches. */
  noneFound?: string;
  options: readonly Option[];
  /** Nothing is marked when no option has it. */
  value: string | undefined;
  /** Only for a real change. */
  onValueChange: (value: Option["value"], option: Option) => void;
  button?: ButtonProps;
  /** Drawn in place of the quiet button, inside a field that names it. */
  trigger?: ReactElement;
  /** What the button shows. */
  children?: ReactNode;
}

/** A value as a quiet button that opens a searchable list of the others. */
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
        // Its content is read as its value. A field's own label names it otherwise.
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
      </ComboboxPopup>
    </Combobox>
  );
}
