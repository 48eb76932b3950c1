import type { Editor } from "@tiptap/core";

type Level = 1 | 2 | 3 | 4 | 5 | 6;

/** What a paragraph can be, in the order of the menu. */
export const textStyles = [
  { value: 0, label: "Text" },
  { value: 1, label: "Heading 1" },
  { value: 2, label: "Heading 2" },
  { value: 3, label: "Heading 3" },
  { value: 4, label: "Heading 4" },
  { value: 5, label: "Heading 5" },
  { value: 6, label: "Heading 6" },
] as const;

export type TextStyle = (typeof textStyles)[number]["value"];

export const isStyled = (editor: Editor, value: TextStyle): boolean =>
  value === 0 ? editor.isActive("paragraph") : editor.isActive("heading", { level: value });

export const canStyle = (editor: Editor, value: TextStyle): boolean =>
  isStyled(editor, value) ||
  (value === 0 ? editor.can().setParagraph() : editor.can().setHeading({ level: value as Level }));

export function applyStyle(editor: Editor, value: TextStyle): void {
  const chain = editor.chain().focus();
  (value === 0 ? chain.setParagraph() : chain.setHeading({ level: value as Level })).run();
}

/** Wraps the selection in a section that folds, or unwraps the one it stands in. */
export function toggleDetails(editor: Editor): void {
  const chain = editor.chain().focus();
  (editor.isActive("details") ? chain.unsetDetails() : chain.setDetails()).run();
}
