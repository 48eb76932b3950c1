/**
 * Quotes, lists or tags nested this deeply aren't written by people. A page that has drawn hundreds of them never
 * recovers.
 */
const TOO_DEEP = /^[ \t]*(?:(?:>|(?:[-*+]|\d{1,9}[.)])[ \t])[ \t]*){50}|(?:<[a-z][^<]*){300}/im;

export const isTooDeep = (markdown: string): boolean => TOO_DEEP.test(markdown);

/** Signs in a clumsy or evil order take the square of their number: with a hundred thousand the window stands still. */
const LONGEST = 10_000;

/** Whether a stranger's text may be formatted. If not, it is shown as plain text. */
export const isFormattable = (markdown: string): boolean => markdown.length <= LONGEST && !isTooDeep(markdown);
