/** Whether the member is typing: opening another page now would interrupt them in the middle of a word. */
export function isWriting(): boolean {
  const focused = document.activeElement;
  // An invisible field holds letters that were typed before the real field has loaded.
  return (
    focused instanceof HTMLElement &&
    (focused.isContentEditable || focused.matches(":is(input, textarea):not(.sr-only)"))
  );
}
