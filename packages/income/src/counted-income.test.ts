import { expect, test } from "vitest";
import { countedIncome } from "./counted-income";

test.each<[string, [type: string, cents: number][], [income: number, rentalLoss: number]]>([
  [
    "a business that loses money",
    [
      ["Base", 800_000],
      ["SelfEmploymentLoss", 120_050],
    ],
    [679_950, 0],
  ],
  [
    "the same, from a file that writes it below zero",
    [
      ["Base", 800_000],
      ["SelfEmploymentLoss", -120_050],
    ],
    [679_950, 0],
  ],
  [
    "rented houses that pay for each other",
    [
      ["NetRentalIncome", -30_000],
      ["NetRentalIncome", 50_000],
    ],
    [20_000, 0],
  ],
  [
    "a rented house that costs money",
    [
      ["Base", 800_000],
      ["NetRentalIncome", -50_000],
    ],
    [800_000, 50_000],
  ],
  [
    "tenants of a three-unit house",
    [
      ["Base", 1_100_000],
      ["ProposedGrossRentForSubjectProperty", 360_002],
      ["RealEstateOwnedGrossRentalIncome", 100_000],
    ],
    [1_445_002, 0],
  ],
])("%s", (_, rows, [incomeCents, rentalLossCents]) => {
  const incomes = rows.map(([value, monthlyAmountCents]) => ({ incomeType: { value }, monthlyAmountCents }));
  expect(countedIncome(incomes)).toEqual({ incomeCents, rentalLossCents });
});
