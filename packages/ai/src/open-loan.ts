const MARK = "\n\n(Open on the member's screen: loan ";
const ENDING = /\n\n\(Open on the member's screen: loan ([\w-]+)\)$/;

/**
 * The loan that a member means by "this loan" goes with each message, since it changes in the course of a long chat.
 */
export const withOpenLoan = (text: string, loanKey: string | undefined): string =>
  loanKey ? `${text}${MARK}${loanKey})` : text;

/** The member's own words, and the loan that was open. */
export const splitOpenLoan = (text: string): { text: string; openLoan: string | undefined } => ({
  text: text.replace(ENDING, ""),
  openLoan: ENDING.exec(text)?.[1],
});
