import { Extension, type JSONContent } from "@tiptap/core";
import { Fragment, Slice } from "@tiptap/pm/model";
import { Plugin } from "@tiptap/pm/state";
import { StarterKit } from "@tiptap/starter-kit";
import { CaretInView } from "./caret-in-view";
import { ReadableCopy } from "./readable-copy";

/** Only what a text message can carry: paragraphs with line breaks, and undo. */
export const PlainText = Extension.create({
  name: "plainText",
  addExtensions() {
    return [
      StarterKit.configure({
        blockquote: false,
        bold: false,
        bulletList: false,
        code: false,
        codeBlock: false,
        dropcursor: false,
        gapcursor: false,
        heading: false,
        horizontalRule: false,
        italic: false,
        link: false,
        listItem: false,
        listKeymap: false,
        orderedList: false,
        strike: false,
        trailingNode: false,
        underline: false,
      }),
      CaretInView,
      ReadableCopy,
    ];
  },
  addKeyboardShortcuts() {
    return { Enter: () => this.editor.commands.splitBlock() };
  },
  addProseMirrorPlugins() {
    const { schema } = this.editor;
    return [
      new Plugin({
        props: {
          // Empty lines count: they part the paragraphs of a message.
          clipboardTextParser: (text) => Slice.maxOpen(Fragment.fromJSON(schema, plainTextContent(text).content)),
          // Text copied from a page or a sheet is pasted as its plain-text form, with its line breaks and list signs.
          // The same goes for lists copied out of notes.
          handlePaste(view, { clipboardData }) {
            const html = clipboardData?.getData("text/html");
            const text = clipboardData?.getData("text/plain").replace(/\r?\n$/, "");
            const isOwn = html?.includes("data-pm-slice") && !/<li\b/.test(html);
            return html && text && !isOwn ? view.pasteText(text) : false;
          },
        },
      }),
    ];
  },
});

/** A document with one paragraph for each line. Markup in the text stays plain characters. */
export function plainTextContent(text: string): JSONContent {
  const lines = text.split(/\r?\n/);
  return {
    type: "doc",
    content: lines.map((line) => ({
      type: "paragraph",
      ...(line && { content: [{ type: "text", text: line }] }),
    })),
  };
}
