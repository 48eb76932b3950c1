import { Extension } from "@tiptap/core";
import { Plugin } from "@tiptap/pm/state";

/**
 * At the beginning of a line, the browser leaves the caret in front of a field inserted from the toolbar. The next
 * typed text belongs behind the field.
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
