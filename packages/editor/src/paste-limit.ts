import { Extension } from "@tiptap/core";
import type { Slice } from "@tiptap/pm/model";
import { Plugin } from "@tiptap/pm/state";

const MAX_PASTE = 500_000;

/**
 * Refuses pastes far larger than any written text, before they become a change that can neither be sent nor skipped.
 */
export const PasteLimit = Extension.create<{ onRefused: () => void }>({
  name: "pasteLimit",
  // Runs before extensions that handle a paste themselves, such as links.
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
