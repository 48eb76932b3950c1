export interface LoanRoute {
  teamIdentifier: string;
  loanNumber: string;
}

/** ABC-7 and ABC-007 are one loan: numbers are stored without leading zeroes and shown with three digits. */
export function storedLoanNumber(loanNumber: string): string {
  return /^\d+$/.test(loanNumber) ? loanNumber.replace(/^0+(?=\d)/, "") : loanNumber;
}

/** Team identifiers may hold hyphens themselves, so the last one divides. Null without an inner hyphen. */
export function parseLoanKey(loanKey: string): LoanRoute | null {
  const hyphen = loanKey.lastIndexOf("-");
  if (hyphen <= 0 || hyphen === loanKey.length - 1) return null;
  return { teamIdentifier: loanKey.slice(0, hyphen), loanNumber: loanKey.slice(hyphen + 1) };
}

export function formatLoanKey({ teamIdentifier, loanNumber }: LoanRoute): string {
  return `${teamIdentifier}-${loanNumber.padStart(3, "0")}`;
}
