import { Extension } from "@tiptap/core";
import { Plugin, TextSelection } from "@tiptap/pm/state";

/**
 * Scrolls to the caret only when it has left its line. To scroll, the editor measures everything around the caret up to
 * the page itself, which took half of the time of each typed letter. The browser keeps typed text in view by itself.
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
