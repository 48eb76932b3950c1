import { createContext, type Dispatch, type SetStateAction } from "react";
import type { LetterValues } from "../document/letter-fields";
import type { LetterBranding } from "../document/organization-defaults";

export interface LetterData {
  branding: LetterBranding;
  values: LetterValues;
  /** Whether fields on the sheet show their values in place of their names. */
  showValues: boolean;
  setShowValues: (showValues: boolean) => void;
}

/** What the letter is filled with. */
export const LetterDataContext = createContext<LetterData | null>(null);

export interface InlineEditing {
  /** Of the one text that is being edited: its block's id, a colon and the property. */
  editingField: string | null;
  setEditingField: Dispatch<SetStateAction<string | null>>;
}

export const InlineEditingContext = createContext<InlineEditing>({ editingField: null, setEditingField: () => {} });

/** How large the sheet is drawn: what floats over its texts takes no part in that. */
export const SheetScaleContext = createContext(1);

/** Told when a list opens in the sheet or closes again: nothing of the window may lie over it. */
export const SheetListContext = createContext<(isOpen: boolean) => void>(() => {});
