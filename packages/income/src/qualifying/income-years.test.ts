import { expect, test } from "vitest";
import { calculateQualifyingIncome } from "./calculate-qualifying-income";
import { keepYears, withCurrentYears } from "./income-years";
import type { EmploymentIncomeDraft, SelfEmploymentIncomeDraft, SelfEmploymentTaxYear } from "./income-types";

const w2 = (year: number, gross: number) => ({ year, evidenceType: "w2" as const, gross });
const job: EmploymentIncomeDraft = {
  kind: "employment",
  payType: "variable_hourly",
  payRate: 5000,
  ratePeriod: "monthly",
  payPeriodEndDate: "",
  employerStartDate: "2020-03-01",
  ytd: { gross: 0, overtime: 0, bonus: 0, commission: 0, tips: 0 },
  priorYears: [w2(2025, 60_000), w2(2024, 48_000)],
};

test.each<[string, Partial<EmploymentIncomeDraft>, string, [number, number][]]>([
  [
    "on the last day of the year",
    {},
    "2026-12-31",
    [
      [2025, 60_000],
      [2024, 48_000],
    ],
  ],
  [
    "after New Year",
    {},
    "2027-01-04",
    [
      [2026, 0],
      [2025, 60_000],
    ],
  ],
  [
    "with the last pay stub of the old year",
    { payPeriodEndDate: "2026-12-31" },
    "2027-01-04",
    [
      [2025, 60_000],
      [2024, 48_000],
    ],
  ],
  [
    "with the first pay stub of the new year",
    { payPeriodEndDate: "2027-01-31" },
    "2027-02-02",
    [
      [2026, 0],
      [2025, 60_000],
    ],
  ],
  [
    "while a date is typed",
    { payPeriodEndDate: "0002-01-31" },
    "2026-12-31",
    [
      [2025, 60_000],
      [2024, 48_000],
    ],
  ],
  ["of a job that began last year", { employerStartDate: "2026-01-05", priorYears: [] }, "2027-01-04", [[2026, 0]]],
])("the years before %s", (_, change, today, years) => {
  const { priorYears } = withCurrentYears({ ...job, ...change }, today);
  expect(priorYears.map(({ year, gross }) => [year, gross])).toEqual(years);
});

test("an existing job counts as one that is entered after New Year", () => {
  const draft = { ...job, payPeriodEndDate: "2027-01-31", ytd: { ...job.ytd, gross: 6000 } };
  const shown = withCurrentYears(draft, "2027-02-01");
  const edited = keepYears(draft, { ...shown, priorYears: [w2(2026, 72_000), ...shown.priorYears.slice(1)] });
  const income = { draft: withCurrentYears(edited, "2027-02-01"), program: "du" as const, asOfDate: "2027-02-01" };
  expect(calculateQualifyingIncome(income).monthlyAmount).toBe(5040);
  expect(keepYears(draft, { ...shown, payRate: 5100 }).priorYears).toEqual(draft.priorYears);
  // After the change back to the old year's pay stub everything entered is there again.
  const { priorYears } = withCurrentYears({ ...edited, payPeriodEndDate: "2026-12-31" }, "2027-02-01");
  expect(priorYears).toEqual(job.priorYears);
});

test("a year that nobody has entered yet halves no average", () => {
  const ytd = { ...job.ytd, gross: 36_000, overtime: 6000 };
  const count = (change: Partial<EmploymentIncomeDraft>) =>
    calculateQualifyingIncome({
      draft: withCurrentYears({ ...job, ytd, ...change }, "2026-07-01"),
      program: "lpa",
      asOfDate: "2026-07-01",
    });
  const salary = { payType: "salary", payPeriodEndDate: "2026-06-30", priorYears: [w2(2025, 72_000)] };
  expect(count(salary).components).toContainEqual({ type: "overtime", amount: 1000 });
  const january = { payPeriodEndDate: "2027-01-31", ytd: { ...job.ytd, gross: 6500 } };
  expect(count(january)).toMatchObject({
    monthlyAmount: 5115.38,
    reviewReasons: ["The earnings of 2026 are missing."],
  });
});

test("a business counts with its last two returns, whenever the next one is filed", () => {
  const filed = (year: number, profit: number) => ({ year, months: 12, netProfitOrOrdinaryIncome: profit });
  const taxYears = [filed(2025, 60_000), filed(2024, 48_000)] as SelfEmploymentTaxYear[];
  const business = { kind: "self_employment", taxYears } as SelfEmploymentIncomeDraft;
  const shown = withCurrentYears(business, "2027-01-04");
  expect(shown.taxYears.map(({ year, months }) => [year, months])).toEqual([
    [2026, 0],
    [2025, 12],
    [2024, 12],
  ]);
  const [newest, ...others] = shown.taxYears;
  const edited = keepYears(business, { ...shown, taxYears: [{ ...newest!, months: 12 }, ...others] });
  expect(withCurrentYears(edited, "2027-04-20").taxYears.map(({ year }) => year)).toEqual([2026, 2025]);
  const unknown = withCurrentYears({ ...business, taxYears: [] }, "2027-01-04");
  expect(
    unknown.taxYears.map(({ year }) => year),
    "nobody has filed 2026 yet",
  ).toEqual([2026, 2025, 2024]);
});
