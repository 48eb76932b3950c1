import type { LoanRow } from "@/lib/records/loan-lists";

export type NamedLoan = Pick<LoanRow, "_id" | "identifier" | "borrowerName">;

const MOST_NAMED = 5;

const labelOf = ({ identifier, borrowerName }: NamedLoan) => [identifier, borrowerName].filter(Boolean).join(" ");

/** "LAK-029 Camila Ortuzar, LAK-031 Leo Ray and 12 more". */
export function namesOf(loans: readonly NamedLoan[]): string {
  const named = loans.slice(0, MOST_NAMED).map(labelOf).join(", ");
  return loans.length > MOST_NAMED ? `${named} and ${loans.length - MOST_NAMED} more` : named;
}

/** Why loans were left out, each reason once and with the loans that it is about, unless it is about all that were chosen. */
export function reasonsOf(
  refused: readonly { loanId: string; reason: string }[],
  chosen: readonly NamedLoan[],
): string[] {
  const reasons = new Set(refused.map(({ reason }) => reason));
  return [...reasons].map((reason) => {
    const ids = new Set(refused.filter((one) => one.reason === reason).map(({ loanId }) => loanId));
    const loans = chosen.filter(({ _id }) => ids.has(_id));
    const isPlain =
      loans.length === chosen.length || loans.some(({ borrowerName }) => borrowerName && reason.includes(borrowerName));
    return isPlain ? reason : `${namesOf(loans)}: ${reason}`;
  });
}
