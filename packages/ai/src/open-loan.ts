const MARK = "\n\n(Open on the member's screen: loan ";
const ENDING = /\n\n\(Open on the member's screen: loan ([\w-]+)\)$/;

/** What a member means by "this loan" goes with each message: in a long chat it's one after the other. */
export const withOpenLoan = (text: string, loanKey: string | undefined): string =>
  loanKey ? `${text}${MARK}${loanKey})` : text;

/** The member's own words, and the loan that was open. */
export const splitOpenLoan = (text: string): { text: string; openLoan: string | undefined } => ({
  text: text.replace(ENDING, ""),
  openLoan: ENDING.exec(text)?.[1],
});
