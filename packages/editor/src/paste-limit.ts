import { Extension } from "@tiptap/core";
import type { Slice } from "@tiptap/pm/model";
import { Plugin } from "@tiptap/pm/state";

const MAX_PASTE = 500_000;

/** Keeps out what nobody writes by hand, before it becomes a change that could neither be sent nor skipped. */
export const PasteLimit = Extension.create<{ onRefused: () => void }>({
  name: "pasteLimit",
  // Before others that take a paste for themselves, as links do.
  priority: 2000,
  addOptions: () => ({ onRefused: () => {} }),
  addProseMirrorPlugins() {
    const refuse = ({ content }: Slice): boolean => {
      if (content.textBetween(0, content.size, "\n").length <= MAX_PASTE) return false;
      this.options.onRefused();
      return true;
    };
    return [
      new Plugin({
        props: {
          handlePaste: (_view, _event, slice) => refuse(slice),
          handleDrop: (_view, _event, slice, moved) => !moved && refuse(slice),
        },
      }),
    ];
  },
});
