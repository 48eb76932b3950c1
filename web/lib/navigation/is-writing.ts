/** Whether somebody is in a text: another page would cut it off in the middle of a word. */
export function isWriting(): boolean {
  const focused = document.activeElement;
  // Letters on their way to a field that is still to come are caught out of sight.
  return (
    focused instanceof HTMLElement &&
    (focused.isContentEditable || focused.matches(":is(input, textarea):not(.sr-only)"))
  );
}
