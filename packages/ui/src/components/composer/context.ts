import { createContext, use } from "react";
import type { ComposerEditor } from "./use-composer-editor";
import type { ComposerValue } from "./value";

export type ComposerEditorContextValue = Omit<ComposerEditor, "reset"> & {
  /** Back to the default value. */
  reset: () => void;
  defaultValue: ComposerValue;
};

export const ComposerEditorContext = createContext<ComposerEditorContextValue | null>(null);

/** The composer around; nothing outside of one. */
export const useComposerEditorContext = () => use(ComposerEditorContext);

/** The frame, to which popups line up. */
export const useComposerAnchorContext = () => use(ComposerEditorContext)?.rootRef;
