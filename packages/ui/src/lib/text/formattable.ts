/** Quotes, lists or tags within one another, as nobody writes them. A page that has drawn hundreds never recovers. */
const TOO_DEEP = /^[ \t]*(?:(?:>|(?:[-*+]|\d{1,9}[.)])[ \t])[ \t]*){50}|(?:<[a-z][^<]*){300}/im;

export const isTooDeep = (markdown: string): boolean => TOO_DEEP.test(markdown);

/** Signs in a clumsy or evil order take the square of their number: with a hundred thousand the window stands still. */
const LONGEST = 10_000;

/** Whether a text of strangers may be formatted. Else it is shown as it stands. */
export const isFormattable = (markdown: string): boolean => markdown.length <= LONGEST && !isTooDeep(markdown);
