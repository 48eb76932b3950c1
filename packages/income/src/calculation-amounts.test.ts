import { expect, test } from "vitest";
import { calculationAmounts, type IncomeCalculation, writeAmounts } from "./calculation-amounts";
import { emptyTaxYear } from "./qualifying/income-years";

const job: IncomeCalculation["draft"] = {
  kind: "employment",
  payType: "salary",
  payRate: 5000,
  ratePeriod: "monthly",
  payPeriodEndDate: "2026-06-30",
  employerStartDate: "2020-01-01",
  ytd: { gross: 30_000, overtime: 0, bonus: 0, commission: 0, tips: 0 },
  priorYears: [],
};
const business = { kind: "self_employment", taxForm: "schedule_c", taxYears: [] } as unknown as typeof job;
const owner = (ownershipPercent: number, netProfitOrOrdinaryIncome: number) => ({
  ...business,
  businessStartDate: "2015-01-01",
  ownershipStartDate: "2015-01-01",
  taxYears: [{ ...emptyTaxYear(2025), months: 12, ownershipPercent, netProfitOrOrdinaryIncome }],
});
const quickCheckAmounts = { Base: 4000, Tips: 200.005, SelfEmploymentIncome: 900 };

test.each<[string, Partial<IncomeCalculation>, "du" | "fha" | null, object | undefined]>([
  ["typed amounts", {}, null, { Base: 4000, SelfEmploymentIncome: 0, TipIncome: 200.005 }],
  ["typed amounts of a business", { draft: business }, null, { SelfEmploymentIncome: 900 }],
  ["a calculation without a program", { editorMode: "calculator" }, null, undefined],
  [
    "a calculation",
    { editorMode: "calculator" },
    "du",
    { Base: 5000, Overtime: 0, Bonus: 0, Commissions: 0, TipIncome: 0 },
  ],
  [
    "a calculator that nobody has filled in yet",
    { editorMode: "calculator", draft: { ...job, payPeriodEndDate: "" } },
    "du",
    undefined,
  ],
  [
    "a calculator whose earnings are still to be entered",
    { editorMode: "calculator", draft: { ...job, ytd: { ...job.ytd, gross: 0 } } },
    "du",
    undefined,
  ],
  [
    "a year of commissions without a pay rate",
    {
      editorMode: "calculator",
      draft: {
        ...job,
        ...{ payRate: 0, payPeriodEndDate: "2026-12-31", ytd: { ...job.ytd, gross: 60_000, commission: 60_000 } },
        priorYears: [{ year: 2025, evidenceType: "w2", gross: 58_000 }],
      },
    },
    "du",
    { Base: 0, Overtime: 0, Bonus: 0, Commissions: 4916.67, TipIncome: 0 },
  ],
  [
    "varying hours, by the years before",
    {
      editorMode: "calculator",
      draft: {
        ...job,
        ...{ payType: "variable_hourly", payRate: 25, ratePeriod: "hourly", payPeriodEndDate: "2026-12-31" },
        ytd: { ...job.ytd, gross: 48_000 },
        priorYears: [
          { year: 2025, evidenceType: "w2", gross: 46_000 },
          { year: 2024, evidenceType: "w2", gross: 45_000 },
        ],
      },
    },
    "fha",
    { Base: 3791.67, Overtime: 0, Bonus: 0, Commissions: 0, TipIncome: 0 },
  ],
  ["a return without a share", { editorMode: "calculator", draft: owner(0, 60_000) }, "du", undefined],
  ["a return without amounts", { editorMode: "calculator", draft: owner(100, 0) }, "du", undefined],
  ["a return", { editorMode: "calculator", draft: owner(100, 60_000) }, "du", { SelfEmploymentIncome: 5000 }],
])("%s", (_, change, program, amounts) => {
  const calculation = { draft: job, quickCheckAmounts, ...change };
  expect(calculationAmounts({ calculation, program }, "2026-12-31")).toEqual(amounts);
});

test("a kind counts once, and only kinds that earn something get a row", () => {
  const row = (value: string) => ({ incomeType: { value }, monthlyAmountCents: 1 });
  const [base, twice, pension] = [row("Base"), row("Base"), row("Pension")];
  const { changed, added } = writeAmounts([base, twice, pension], { Base: 5000, TipIncome: 200.005, Bonus: 0 });
  expect([...changed]).toEqual([
    [base, 500_000],
    [twice, 0],
  ]);
  expect(added).toEqual([{ type: "TipIncome", monthlyAmountCents: 20_001 }]);
});
