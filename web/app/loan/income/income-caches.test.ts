import { api } from "@velto/backend/convex/_generated/api";
import { addOrganization, startBackend } from "@velto/backend/convex/lib/fixture.support";
import type { FunctionArgs } from "convex/server";
import { expect, test } from "vitest";
import { QueryStore } from "@/testing/query-store";
import {
  type LoanIncome,
  optimisticallyRemoveIncome,
  optimisticallyUpdateIncomeCalculation,
  optimisticallyUpdateOtherIncome,
  showNewIncome,
} from "./income-caches";

type Update = FunctionArgs<typeof api.loanIncomeCalculations.update>["update"];

const shown = (incomes: readonly LoanIncome[]) =>
  incomes.map(({ incomeType, monthlyAmountCents }) => [incomeType.value, monthlyAmountCents]);

test("income shows at once as the backend will store it", async () => {
  const backend = startBackend();
  const company = await addOrganization(backend, "coo", { Nora: "admin" });
  const loan = await company.addLoan({ officer: "Nora" });
  const nora = company.as("Nora");
  const { people } = await nora.query(api.loans.workspace, { loanKey: loan.identifier });
  const [person] = people;
  const personId = person!._id;
  const route = { loanKey: loan.identifier, personId };
  const none = { Base: 0, Overtime: 0, Bonus: 0, Commissions: 0, Tips: 0, Other: 0, SelfEmploymentIncome: 0 };
  const noVariablePay = { overtime: 0, bonus: 0, commission: 0, tips: 0 };
  const draft = {
    kind: "employment" as const,
    payType: "salary",
    payRate: 5000,
    ratePeriod: "monthly" as const,
    payPeriodEndDate: "",
    employerStartDate: "2019-01-01",
    priorYears: [],
    ytd: { ...noVariablePay, gross: 0 },
  };
  const employmentId = await backend.run(async (ctx) => {
    const owner = { orgId: company.team.orgId, loanId: loan._id, personId, updatedAt: 1 };
    const id = await ctx.db.insert("loanEmployments", { ...owner, employmentStatusType: "Current" });
    await ctx.db.insert("loanIncomeCalculations", { ...owner, employmentId: id, draft, quickCheckAmounts: {} });
    return id;
  });
  const job = { ...route, employmentId };
  const read = async () => ({
    jobs: await nora.query(api.loanEmployments.list, route),
    others: await nora.query(api.loanIncomes.listOther, route),
    workspace: await nora.query(api.loanIncomeCalculations.getForEmployment, job),
  });
  /** Shows a change in a window that has just read everything, and compares it with what is stored then. */
  const compare = async (show: (store: QueryStore) => void, store: () => Promise<unknown>) => {
    const before = await read();
    const window = new QueryStore()
      .add(api.loanEmployments.list, route, before.jobs)
      .add(api.loanIncomes.listOther, route, before.others)
      .add(api.loanIncomeCalculations.getForEmployment, job, before.workspace);
    show(window);
    await store();
    const after = await read();
    expect(shown(window.getQuery(api.loanEmployments.list, route)![0]!.incomes)).toEqual(shown(after.jobs[0]!.incomes));
    expect(shown(window.getQuery(api.loanIncomes.listOther, route)!)).toEqual(shown(after.others));
    return after;
  };

  const updates: Update[] = [
    { quickCheckAmounts: { ...none, Base: 4100.005, Tips: 90 } },
    { quickCheckAmounts: { ...none, Base: 4200, Overtime: 12.5 } },
    { draft: { ...draft, payPeriodEndDate: "2026-06-30", ytd: { ...noVariablePay, gross: 30_000 } } },
    { editorMode: "calculator" },
  ];
  for (const update of updates) {
    const args = { employmentId, update };
    await compare(
      (window) => optimisticallyUpdateIncomeCalculation(window, args),
      () => nora.mutation(api.loanIncomeCalculations.update, args),
    );
  }

  const insert = {
    ...route,
    income: { incomeType: { value: "Pension" as const }, monthlyAmountCents: 0, source: { kind: "other" as const } },
  };
  const { others } = await compare(
    (window) => showNewIncome(window, insert, person!, "pending-1"),
    () => nora.mutation(api.loanIncomes.insert, insert),
  );
  const id = others[0]!._id;
  const edit = { id, update: { monthlyAmountCents: 125_050 } };
  await compare(
    (window) => optimisticallyUpdateOtherIncome(window, edit),
    () => nora.mutation(api.loanIncomes.update, edit),
  );
  await compare(
    (window) => optimisticallyRemoveIncome(window, id),
    () => nora.mutation(api.loanIncomes.remove, { id }),
  );
});
