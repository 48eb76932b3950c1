import { dice } from "@velto/utils/testing/dice";
import { describe, expect, test } from "vitest";
import { annualRateBps, calculateFhaAnnualMip } from "./fha-annual-mip";
import { mortgageInsuranceSchedule, type MortgageInsuranceScheduleInput } from "./mortgage-insurance-schedule";
import { amortizingPayment, calculateAmortizingPayment, calculateDscrDebtService } from "./payment";

function* loans(count: number) {
  const { below, pick } = dice(7);
  for (let i = 0; i < count; i++)
    yield { balance: 20_000 + below(3_000_000), rate: below(12_001) / 1000, months: pick([120, 180, 240, 360, 480]) };
}

test("a fully amortised loan ends at zero to the cent, whatever its size, rate and term", () => {
  for (const { balance, rate, months } of loans(500)) {
    const payment = amortizingPayment(balance, rate, months);
    expect(calculateAmortizingPayment(balance, rate, months)).toBeCloseTo(payment, 5);
    let left = balance;
    for (let month = 0; month < months; month++) left += (left * rate) / 1200 - payment;
    expect(Math.abs(left)).toBeLessThan(0.005);
  }
});

test("payments match the closed form", () => {
  expect(amortizingPayment(300_000, 6, 360)).toBeCloseTo(1798.6515, 3);
  expect(amortizingPayment(120_000, 0, 240)).toBe(500);
  expect(() => amortizingPayment(Number.MAX_VALUE, 1e6, 1)).toThrow(
    "QM underwriting payment exceeds the supported numeric range.",
  );
});

test.each([
  [360, 726_200, 95, 50],
  [360, 726_200, 95.01, 55],
  [360, 726_200.01, 95, 70],
  [360, 726_200.01, 95.01, 75],
  [180, 726_200, 90, 15],
  [180, 726_200, 90.01, 40],
  [180, 726_200.01, 78, 15],
  [180, 726_200.01, 90, 40],
  [180, 726_200.01, 90.01, 65],
])(
  "FHA premium over %d months for %d dollars at an LTV of %d: %d basis points",
  (termInMonths, baseLoanAmount, ltvPercent, bps) => {
    expect(annualRateBps({ termInMonths, baseLoanAmount, ltvPercent })).toBe(bps);
  },
);

test("FHA refinances, special programs and durations", () => {
  const loan = { termInMonths: 360, baseLoanAmount: 800_000, ltvPercent: 96, refinanceType: "streamline" };
  expect(annualRateBps({ ...loan, priorFhaEndorsementDate: "2009-05-31" })).toBe(55);
  expect(annualRateBps({ ...loan, priorFhaEndorsementDate: "2009-06-01" })).toBe(75);
  expect(() => annualRateBps({ ...loan, priorFhaEndorsementDate: "2009-02-30" })).toThrow(
    "QM underwriting requires prior FHA endorsement date as a valid YYYY-MM-DD date.",
  );
  expect(calculateFhaAnnualMip({ ...loan, program: "hawaiianHomeLands" })).toEqual({
    annualRatePercent: 0,
    durationMonths: 0,
  });
  const duration = (termInMonths: number, ltvPercent: number) =>
    calculateFhaAnnualMip({ termInMonths, ltvPercent, baseLoanAmount: 300_000 }).durationMonths;
  expect([duration(360, 90), duration(120, 90), duration(360, 90.01)]).toEqual([132, 120, 360]);
});

const loan: MortgageInsuranceScheduleInput = {
  termInMonths: 360,
  monthlyAmount: 150,
  program: "conventional",
  baseLoanAmount: 400_000,
  loanAmount: 400_000,
  noteRatePercent: 7,
  originalValue: 450_000,
  singleUnitPrincipalDwelling: true,
  useOriginalAmortization: true,
};

describe("mortgage insurance", () => {
  const paidMonths = (schedule: number[]) => schedule.filter((premium) => premium > 0).length;

  test("ends where each program ends it", () => {
    const conventional = mortgageInsuranceSchedule(loan);
    expect(conventional).toHaveLength(360);
    expect([conventional[106], conventional[107]]).toEqual([150, 0]);
    expect(paidMonths(mortgageInsuranceSchedule({ ...loan, originalValue: undefined }))).toBe(180);
    expect(paidMonths(mortgageInsuranceSchedule({ ...loan, program: "va" }))).toBe(360);
    expect(paidMonths(mortgageInsuranceSchedule({ ...loan, program: "fha" }))).toBe(132);
    expect(paidMonths(mortgageInsuranceSchedule({ ...loan, program: "fha", originalValue: 420_000 }))).toBe(360);
    expect(mortgageInsuranceSchedule({ ...loan, useOriginalAmortization: false })).toEqual(Array(360).fill(150));
  });

  test("falls year by year with the balance for FHA and USDA", () => {
    for (const program of ["fha", "usda"] as const) {
      const yearly = mortgageInsuranceSchedule({ ...loan, program, originalValue: 410_000 }).filter(
        (_, month) => month % 12 === 0,
      );
      expect(yearly).toEqual(yearly.toSorted((a, b) => b - a));
      expect(new Set(yearly).size).toBe(30);
    }
    // Financing the upfront premium doesn't raise the annual one: it is charged on the base loan's share.
    const financed = mortgageInsuranceSchedule({ ...loan, program: "fha", loanAmount: 407_000 })[0]!;
    expect(financed).toBeCloseTo(mortgageInsuranceSchedule({ ...loan, program: "fha" })[0]!, 1);
  });

  test.each([
    [{ termInMonths: 0 }, "QM underwriting requires a positive whole-number term in months."],
    [{ monthlyAmount: -1 }, "QM underwriting requires a finite, nonnegative monthly mortgage insurance."],
    [{ loanAmount: 0 }, "Enter a loan amount greater than $0."],
    [{ noteRatePercent: Number.NaN }, "QM underwriting requires a finite, nonnegative note rate."],
    [{ program: "fha", originalValue: undefined }, "Enter a property value to calculate FHA mortgage insurance."],
  ] as const)("refuses %o", (change, message) => {
    expect(() => mortgageInsuranceSchedule({ ...loan, ...change })).toThrow(message);
  });
});

test("debt service gives nothing while an input is missing", () => {
  const input = {
    loanAmount: 300_000,
    qualifyingRate: 6,
    amortizationMonths: 360,
    monthlyHousingCosts: 400,
    denominator: "PITIA" as const,
    interestOnly: true,
  };
  expect(calculateDscrDebtService(input)).toBeCloseTo(2198.65, 2);
  expect(calculateDscrDebtService({ ...input, denominator: "ITIA" })).toBe(1900);
  for (const change of [
    { loanAmount: 0 },
    { qualifyingRate: Number.NaN },
    { amortizationMonths: 0.5 },
    { monthlyHousingCosts: -1 },
    { denominator: "ITIA" as const, interestOnly: false },
  ])
    expect(calculateDscrDebtService({ ...input, ...change })).toBeUndefined();
});
