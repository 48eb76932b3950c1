import type { Node } from "@tiptap/pm/model";
import { Selection, TextSelection } from "@tiptap/pm/state";

/**
 * Everything from the first to the last letter. The document itself would take its paragraphs along when it is deleted:
 * undoing that takes away what a colleague has written into the new one since.
 */
export function wholeText(doc: Node): Selection | undefined {
  const [start, end] = [Selection.atStart(doc), Selection.atEnd(doc)];
  // A line or picture at one end isn't text.
  const isText = start instanceof TextSelection && end instanceof TextSelection;
  return isText ? TextSelection.create(doc, start.from, end.to) : undefined;
}
