import { type Editor, Extension, type JSONContent } from "@tiptap/core";
import { Plugin, PluginKey, type Transaction } from "@tiptap/pm/state";
import { useEditorState } from "@tiptap/react";

// At most one badge of an editor is open. Which one is part of the editor's state, never of the document.

export const templatePopoverKey = new PluginKey<number | null>("templatePopover");

/**
 * The badge's position after a change; null if it was removed. A change of its attributes replaces the badge's node by
 * an equal one.
 */
function followBadge(transaction: Transaction, opened: number): number | null {
  let position = opened;
  for (const step of transaction.steps) {
    const map = step.getMap();
    const { pos, deleted } = map.mapResult(position);
    let isReplaced = false;
    map.forEach((from, to, newFrom, newTo) => {
      if (from === position && to === position + 1 && newTo - newFrom === 1) isReplaced = true;
    });
    if (isReplaced) continue;
    if (deleted) return null;
    position = pos;
  }
  return position;
}

export const TemplatePopover = Extension.create({
  name: "templatePopover",
  addProseMirrorPlugins: () => [
    new Plugin<number | null>({
      key: templatePopoverKey,
      state: {
        init: () => null,
        apply(transaction, opened) {
          const next = transaction.getMeta(templatePopoverKey) as number | null | undefined;
          if (next !== undefined) return next;
          return opened === null ? null : followBadge(transaction, opened);
        },
      },
    }),
  ],
});

/** Whether the badge at this position is open, with a function to open or close it. */
export function useTemplatePopover(editor: Editor, getPos: () => number | undefined) {
  const open = useEditorState({
    editor,
    selector: ({ editor: { state } }) => {
      const opened = templatePopoverKey.getState(state) ?? null;
      return opened !== null && opened === getPos();
    },
  });
  const onOpenChange = (next: boolean) => {
    const { state, view } = editor;
    view.dispatch(state.tr.setMeta(templatePopoverKey, next ? (getPos() ?? null) : null));
  };
  return { open, onOpenChange };
}

/** Inserts a badge followed by a space, and opens it. */
export function insertTemplateBadge(editor: Editor, node: JSONContent): void {
  editor
    .chain()
    .focus()
    .insertContent([node, { type: "text", text: " " }])
    .command(({ tr }) => {
      tr.setMeta(templatePopoverKey, tr.selection.from - 2);
      return true;
    })
    .run();
}
