/** What the Tab key stops at. */
export const CONTROLS =
  ":is(a[href], button, input, select, textarea, [tabindex='0'], [contenteditable=true]):not(:disabled, [tabindex='-1'], [inert] *)";
