import { percentOfCents } from "@velto/utils/money";

interface Income {
  incomeType: { value: string };
  monthlyAmountCents?: number | undefined;
}

/** Rents as the tenants pay them. */
const GROSS_RENTS = ["ProposedGrossRentForSubjectProperty", "RealEstateOwnedGrossRentalIncome"];

export const isGrossRent = ({ incomeType }: Income): boolean => GROSS_RENTS.includes(incomeType.value);

/**
 * Every agency takes a quarter off a rent for empty months and repairs. Income of people who don't sign the loan
 * doesn't count.
 */
export function countedPercent(income: Income): number {
  if (isGrossRent(income)) return 75;
  return income.incomeType.value === "NonBorrowerHouseholdIncome" ? 0 : 100;
}

/** The income's share of the sum. Losses are written as plain amounts, by members and by most files. */
export function countedCents(income: Income): number {
  const { incomeType, monthlyAmountCents: cents = 0 } = income;
  return incomeType.value === "SelfEmploymentLoss"
    ? 0 - Math.abs(cents)
    : percentOfCents(cents, countedPercent(income));
}
