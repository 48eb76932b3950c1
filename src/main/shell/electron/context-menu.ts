import { type ContextMenuParams, type MenuItemConstructorOptions, type WebContents, Menu } from "electron";

/** The platform shows no context menu by itself. Where a page opens a menu of its own, this one doesn't appear. */
export function offerContextMenu(contents: WebContents): void {
  contents.on("context-menu", (_, params) => {
    const items = [...corrections(contents, params), ...clipboard(params)];
    if (items.length > 0) Menu.buildFromTemplate(items).popup();
  });
}

function corrections(contents: WebContents, params: ContextMenuParams): MenuItemConstructorOptions[] {
  const { misspelledWord: word, dictionarySuggestions } = params;
  if (!word) return [];
  return [
    ...dictionarySuggestions.map((label) => ({ label, click: () => contents.replaceMisspelling(label) })),
    { label: "Add to Dictionary", click: () => void contents.session.addWordToSpellCheckerDictionary(word) },
    { type: "separator" },
  ];
}

function clipboard({ isEditable, selectionText, editFlags }: ContextMenuParams): MenuItemConstructorOptions[] {
  if (!isEditable) return selectionText.trim() ? [{ role: "copy" }] : [];
  return [
    { role: "cut", enabled: editFlags.canCut },
    { role: "copy", enabled: editFlags.canCopy },
    { role: "paste", enabled: editFlags.canPaste },
    { role: "selectAll", enabled: editFlags.canSelectAll },
  ];
}
