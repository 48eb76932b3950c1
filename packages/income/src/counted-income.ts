interface Income {
  incomeType: { value: string };
  monthlyAmountCents?: number | undefined;
}

/** What an income adds to the others. Losses are written as plain amounts, by members and by most files. */
export const countedCents = ({ incomeType, monthlyAmountCents: cents = 0 }: Income): number =>
  incomeType.value === "SelfEmploymentLoss" ? 0 - Math.abs(cents) : cents;

/** What houses bring in once their own costs are paid. */
const RENTS = ["NetRentalIncome", "SubjectPropertyNetCashFlow"];

/**
 * What a loan counts with a month. A house that costs more than it brings in is a debt: taken off the income, it would
 * weigh a part of that only.
 */
export function countedIncome(incomes: readonly Income[]): { incomeCents: number; rentalLossCents: number } {
  const isRent = ({ incomeType }: Income) => RENTS.includes(incomeType.value);
  const sum = (rows: readonly Income[]) => rows.reduce((total, row) => total + countedCents(row), 0);
  const rent = sum(incomes.filter(isRent));
  return {
    incomeCents: sum(incomes.filter((row) => !isRent(row))) + Math.max(0, rent),
    rentalLossCents: Math.max(0, -rent),
  };
}
