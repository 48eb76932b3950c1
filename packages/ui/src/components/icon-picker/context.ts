import { createContext, type RefObject, use } from "react";
import type { IconPickerValue } from "./value";

type IconPickerState = {
  value: IconPickerValue | null;
  /** Takes the new value; with `close` the popup goes too, unless the picker stays open after a choice. */
  change: (next: IconPickerValue | null, close?: boolean) => void;
  disabled: boolean;
  /** The search field of the tab that shows. */
  search: RefObject<HTMLInputElement | null>;
  /** Whether the popup or tab opened before that field was there, which then takes the focus as soon as it is. */
  awaitsSearchRef: RefObject<boolean>;
};

export const IconPickerContext = createContext<IconPickerState | null>(null);

export function useIconPicker(): IconPickerState {
  const picker = use(IconPickerContext);
  if (!picker) throw new Error("IconPicker parts must be inside IconPicker.");
  return picker;
}
