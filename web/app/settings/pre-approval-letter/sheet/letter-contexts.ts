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

/** The values of the letter's fields. */
export const LetterDataContext = createContext<LetterData | null>(null);

export interface InlineEditing {
  /** The text that is being edited: its block's id, a colon and the property. */
  editingField: string | null;
  setEditingField: Dispatch<SetStateAction<string | null>>;
}

export const InlineEditingContext = createContext<InlineEditing>({ editingField: null, setEditingField: () => {} });

/** The sheet's scale. Toolbars above its texts aren't scaled. */
export const SheetScaleContext = createContext(1);

/** Called when a list in the sheet opens or closes: other parts of the window must not cover it. */
export const SheetListContext = createContext<(isOpen: boolean) => void>(() => {});
