import type { ComposerEngine } from "./engine";
import { insertPlainText, selectionIn } from "./field";

/** The engine edits a text in place as it should; elsewhere it makes elements of its own, or none. */
function canTypeItself(field: HTMLElement): boolean {
  const selection = selectionIn(field);
  if (!selection?.isCollapsed) return false;
  const { anchorNode: node, anchorOffset: offset } = selection;
  return node instanceof Text && node.parentNode === field && offset > 0 && node.data[offset - 1] !== "\n";
}

function selectRange({ startContainer, startOffset, endContainer, endOffset }: AbstractRange): void {
  document.getSelection()?.setBaseAndExtent(startContainer, startOffset, endContainer, endOffset);
}

/**
 * Every edit is announced before it happens. Those that browsers carry out with elements, styles or breaks of their own
 * are carried out here, so that the field holds nothing but text and tokens.
 */
export function handleBeforeInput(engine: ComposerEngine, field: HTMLElement, event: InputEvent): void {
  const { inputType: kind, data, dataTransfer } = event;
  if (event.defaultPrevented || /Composition/.test(kind)) return;
  if (engine.isComposing) {
    // The key that ends the composition.
    if (kind === "insertParagraph" || kind === "insertLineBreak") event.preventDefault();
    return;
  }
  const [target] = event.getTargetRanges();

  if (kind === "insertText" && canTypeItself(field)) return engine.expect(kind);
  if (kind === "insertTranspose") return engine.expect(kind);
  event.preventDefault();
  if (kind === "historyUndo") engine.move("undo");
  else if (kind === "historyRedo") engine.move("redo");
  else if (kind === "insertLineBreak" || kind === "insertParagraph") engine.insert(kind, "\n");
  else if (kind === "insertText") engine.insert(kind, data ?? "");
  else if (kind === "insertReplacementText" && target) {
    // A suggestion for a misspelt word.
    engine.edit(kind, () => {
      selectRange(target);
      insertPlainText(field, dataTransfer?.getData("text/plain") || data || "");
    });
  } else if (kind.startsWith("delete")) {
    const selection = selectionIn(field);
    engine.delete(kind, selection?.isCollapsed === false ? selection.getRangeAt(0) : target);
  }
}
