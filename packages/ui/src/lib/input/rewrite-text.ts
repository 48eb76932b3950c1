/**
 * Writes into an input as an edit of the browser's own, which Ctrl+Z takes back; a value set by the program would end
 * all undoing. Listeners on the input hear of it like of typing.
 */
export function rewriteText(input: HTMLInputElement | HTMLTextAreaElement, text: string): void {
  if (input.value === text) return;
  // Dates take no text. E-mail addresses do, though they tell no selection.
  if (document.activeElement === input && input.type !== "date") {
    input.select();
    document.execCommand(text ? "insertText" : "delete", false, text);
  }
  if (input.value !== text) input.value = text;
}
