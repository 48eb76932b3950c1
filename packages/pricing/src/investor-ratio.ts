/**
 * A share in percent as investors read it, with two decimals: rounded against the borrower, but for the debts at Freddie
 * Mac. What is left of a division doesn't count as a part of a percent.
 */
export function investorRatio(percent: number, direction: "up" | "down" = "up"): number {
  const hundredths = Number((percent * 100).toFixed(6));
  return (direction === "up" ? Math.ceil(hundredths) : Math.floor(hundredths)) / 100;
}

/** Debts to income as the loan's underwriter reads them: Freddie Mac rounds down, all others up. */
export const debtRatio = (percent: number, agency: "du" | "lpa" | null | undefined): number =>
  investorRatio(percent, agency === "lpa" ? "down" : "up");
