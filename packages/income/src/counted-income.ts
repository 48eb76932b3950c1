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
