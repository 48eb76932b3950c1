import { Extension, getTextBetween, getTextSerializersFromSchema } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import { type EditorState, Plugin } from "@tiptap/pm/state";

/** What stands before an entry of a list. */
function signOf(entry: Node, list: Node, index: number): string {
  if (entry.type.name === "taskItem") return entry.attrs.checked ? "[x] " : "[ ] ";
  return list.type.name === "orderedList" ? `${Number(list.attrs.start) + index}. ` : "- ";
}

/** The sign of the list entry that begins at this paragraph, indented by the lists around it. */
function beginningOf(doc: Node, pos: number): string {
  const place = doc.resolve(pos);
  let [sign, indent] = ["", ""];
  for (let depth = place.depth; depth > 0; depth--) {
    const entry = place.node(depth);
    if (!/^(list|task)Item$/.test(entry.type.name)) continue;
    if (depth === place.depth && place.index() === 0)
      sign = signOf(entry, place.node(depth - 1), place.index(depth - 1));
    else indent += "  ";
  }
  return indent + sign;
}

/** The selection as plain text for other programs, such as a text-message app: a line for each paragraph. */
function selectedText({ doc, schema, selection: { from, to } }: EditorState): string {
  const textSerializers = getTextSerializersFromSchema(schema);
  const lines: { pos: number; text: string }[] = [];
  doc.nodesBetween(from, to, (node, pos) => {
    if (!node.isTextblock) return true;
    const range = { from: Math.max(from, pos + 1), to: Math.min(to, pos + 1 + node.content.size) };
    lines.push({ pos, text: getTextBetween(doc, range, { textSerializers }) });
    return false;
  });
  // A selection within one entry is copied without the entry's sign.
  return lines.map(({ pos, text }) => (lines.length > 1 ? beginningOf(doc, pos) : "") + text).join("\n");
}

export const ReadableCopy = Extension.create({
  name: "readableCopy",
  addProseMirrorPlugins: () => [
    new Plugin({ props: { clipboardTextSerializer: (_content, { state }) => selectedText(state) } }),
  ],
});
