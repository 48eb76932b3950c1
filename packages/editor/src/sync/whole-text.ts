import type { Node } from "@tiptap/pm/model";
import { Selection, TextSelection } from "@tiptap/pm/state";

/**
 * Selects everything from the first to the last letter. Selecting the document itself would delete its paragraphs too,
 * and undoing that would remove what a colleague has written since.
 */
export function wholeText(doc: Node): Selection | undefined {
  const [start, end] = [Selection.atStart(doc), Selection.atEnd(doc)];
  // A line or picture at either end can't hold a text selection.
  const isText = start instanceof TextSelection && end instanceof TextSelection;
  return isText ? TextSelection.create(doc, start.from, end.to) : undefined;
}
