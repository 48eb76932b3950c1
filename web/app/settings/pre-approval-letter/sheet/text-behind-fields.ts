import { Extension } from "@tiptap/core";
import { Plugin } from "@tiptap/pm/state";

/**
 * A field that was put in from the toolbar leaves the browser's caret in front of it, at the beginning of a line. What is
 * typed next belongs behind it, as the document says.
 */
export const TextBehindFields = Extension.create({
  name: "textBehindFields",
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleDOMEvents: {
          beforeinput: (view, event) => {
            const { empty, $from } = view.state.selection;
            const isBehindField = empty && $from.nodeBefore?.type.name === "letterToken";
            if (!isBehindField || event.inputType !== "insertText" || !event.data || view.composing) return false;
            event.preventDefault();
            view.dispatch(view.state.tr.insertText(event.data).scrollIntoView());
            return true;
          },
        },
      },
    }),
  ],
});
