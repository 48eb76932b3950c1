import { percentOfCents } from "@velto/utils/money";

interface Income {
  incomeType: { value: string };
  monthlyAmountCents?: number | undefined;
}

/** Rents as the tenants pay them. A quarter stands for empty months and repairs, with every agency. */
const GROSS_RENTS = ["ProposedGrossRentForSubjectProperty", "RealEstateOwnedGrossRentalIncome"];
export const GROSS_RENT_PERCENT = 75;

export const isGrossRent = ({ incomeType }: Income): boolean => GROSS_RENTS.includes(incomeType.value);

/** What an income adds to the others. Losses are written as plain amounts, by members and by most files. */
export function countedCents(income: Income): number {
  const { incomeType, monthlyAmountCents: cents = 0 } = income;
  if (isGrossRent(income)) return percentOfCents(cents, GROSS_RENT_PERCENT);
  return incomeType.value === "SelfEmploymentLoss" ? 0 - Math.abs(cents) : cents;
}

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
