import { Extension } from "@tiptap/core";
import { Plugin, TextSelection } from "@tiptap/pm/state";

/**
 * Looks for the caret only when it has left its line. To scroll to it the editor measures everything around it, up to the
 * page itself, which for a letter took half of its time. The browser keeps what is typed in view by itself.
 */
export const CaretInView = Extension.create({
  name: "caretInView",
  addProseMirrorPlugins() {
    /** Where the caret stood once it was in view. */
    let line = { top: Number.NaN, bottom: Number.NaN };
    return [
      new Plugin({
        props: {
          handleScrollToSelection(view) {
            const { selection } = view.state;
            if (!(selection instanceof TextSelection)) return false;
            const { top, bottom } = view.coordsAtPos(selection.head, 1);
            if (top === line.top && bottom === line.bottom) return true;
            queueMicrotask(() => {
              if (!view.isDestroyed) line = view.coordsAtPos(view.state.selection.head, 1);
            });
            return false;
          },
        },
      }),
    ];
  },
});
