import { api } from "@velto/backend/convex/_generated/api";
import { calculationAmounts, type ControlledIncomeType, writeAmounts } from "@velto/income/calculation-amounts";
import { calendarDateAt } from "@velto/utils/calendar-date";
import type { OptimisticLocalStore } from "convex/browser";
import type { FunctionArgs, FunctionReturnType } from "convex/server";
import { updateLoanCalculationCaches } from "../terms/scenario-caches";

// A changed income shows at once wherever it is listed; the loan's figures wait for the backend.

export type Employment = FunctionReturnType<typeof api.loanEmployments.list>[number];
export type LoanIncome = Employment["incomes"][number];
export type IncomeCalculationWorkspace = FunctionReturnType<typeof api.loanIncomeCalculations.getForEmployment>;

export const isPendingIncome = ({ _id }: LoanIncome): boolean => _id.startsWith("pending");

const clearFigures = (store: OptimisticLocalStore, loanId: string) =>
  updateLoanCalculationCaches(store, { loanId }, { monthlyIncomeAmountCents: undefined });

/** Changes every cached copy of an income; null takes it away. */
export function patchIncomeRows(
  store: OptimisticLocalStore,
  transform: (income: LoanIncome) => LoanIncome | null,
): void {
  const rows = (incomes: LoanIncome[]) => incomes.flatMap((income) => transform(income) ?? []);
  for (const query of [api.loanIncomes.listOther, api.loanIncomes.list])
    for (const { args, value } of store.getAllQueries(query)) if (value) store.setQuery(query, args, rows(value));
  for (const { args, value } of store.getAllQueries(api.loanIncomes.get))
    if (value) store.setQuery(api.loanIncomes.get, args, transform(value));
  for (const { args, value } of store.getAllQueries(api.loanEmployments.list))
    if (value)
      store.setQuery(
        api.loanEmployments.list,
        args,
        value.map((job) => ({ ...job, incomes: rows(job.incomes) })),
      );
  for (const { args, value } of store.getAllQueries(api.loanEmployments.get))
    if (value) store.setQuery(api.loanEmployments.get, args, { ...value, incomes: rows(value.incomes) });
}

/** Changes one income, and lets the figures of its loan wait. */
function patchIncome(
  store: OptimisticLocalStore,
  id: string,
  transform: (income: LoanIncome) => LoanIncome | null,
): void {
  let loanId: string | undefined;
  patchIncomeRows(store, (income) => {
    if (income._id !== id) return income;
    ({ loanId } = income);
    return transform(income);
  });
  if (loanId) clearFigures(store, loanId);
}

export const optimisticallyUpdateOtherIncome = (
  store: OptimisticLocalStore,
  { id, update }: FunctionArgs<typeof api.loanIncomes.update>,
): void => patchIncome(store, id, (income) => ({ ...income, ...update, updatedAt: Date.now() }));

export const optimisticallyRemoveIncome = (store: OptimisticLocalStore, id: string): void =>
  patchIncome(store, id, () => null);

/** Changes a job wherever it is shown; null takes it away. The figures of its loan wait. */
export function patchEmployment(
  store: OptimisticLocalStore,
  id: string,
  transform: (job: Employment) => Employment | null,
): void {
  const patched = (job: Employment) => {
    if (job._id !== id) return job;
    clearFigures(store, job.loanId);
    return transform(job);
  };
  for (const { args, value } of store.getAllQueries(api.loanEmployments.list))
    if (value)
      store.setQuery(
        api.loanEmployments.list,
        args,
        value.flatMap((job) => patched(job) ?? []),
      );
  for (const { args, value } of store.getAllQueries(api.loanEmployments.get)) {
    const job = value && patched(value);
    if (job) store.setQuery(api.loanEmployments.get, args, job);
  }
}

interface Earner {
  loanId: string;
  legacyBorrowerId?: string | undefined;
}

/** Puts a new income first. */
export function showNewIncome(
  store: OptimisticLocalStore,
  { income, loanKey, personId }: FunctionArgs<typeof api.loanIncomes.insert>,
  { loanId, legacyBorrowerId }: Earner,
  pendingId: string,
): void {
  const now = Date.now();
  const row = { ...income, _id: pendingId, _creationTime: now, updatedAt: now, loanId, personId };
  for (const query of [api.loanIncomes.listOther, api.loanIncomes.list])
    for (const { args, value } of store.getAllQueries(query))
      if (value && args.loanKey === loanKey && [personId, legacyBorrowerId].includes(args.personId))
        store.setQuery(query, args, [row as unknown as LoanIncome, ...value]);
  clearFigures(store, loanId);
}

const pendingRow = (
  { _id: employmentId, orgId, loanId, personId }: Employment,
  { type, monthlyAmountCents }: { type: ControlledIncomeType; monthlyAmountCents: number },
  now: number,
): LoanIncome => ({
  _id: `pending:${employmentId}:${type}` as LoanIncome["_id"],
  _creationTime: now,
  updatedAt: now,
  orgId,
  loanId,
  personId,
  incomeType: { value: type },
  monthlyAmountCents,
  source: { kind: "employment", employmentId },
});

/** Shows a job's calculation with its change, and the income rows that the backend will write from it. */
export function optimisticallyUpdateIncomeCalculation(
  store: OptimisticLocalStore,
  { employmentId, update }: FunctionArgs<typeof api.loanIncomeCalculations.update>,
): void {
  const now = Date.now();
  let workspace: IncomeCalculationWorkspace | undefined;
  for (const { args, value } of store.getAllQueries(api.loanIncomeCalculations.getForEmployment)) {
    if (value?.calculation.employmentId !== employmentId) continue;
    workspace = { ...value, calculation: { ...value.calculation, ...update, updatedAt: now } };
    store.setQuery(api.loanIncomeCalculations.getForEmployment, args, workspace);
  }
  if (!workspace) return;
  clearFigures(store, workspace.calculation.loanId);
  const amounts = calculationAmounts(workspace, calendarDateAt(now));
  if (!amounts) return;
  const renewed = (job: Employment): Employment => {
    if (job._id !== employmentId) return job;
    const { changed, added } = writeAmounts(job.incomes, amounts);
    const kept = job.incomes.map((income) => {
      const monthlyAmountCents = changed.get(income);
      return monthlyAmountCents === undefined ? income : { ...income, monthlyAmountCents };
    });
    return { ...job, incomes: [...kept, ...added.map((amount) => pendingRow(job, amount, now))] };
  };
  for (const { args, value } of store.getAllQueries(api.loanEmployments.list))
    if (value) store.setQuery(api.loanEmployments.list, args, value.map(renewed));
  for (const { args, value } of store.getAllQueries(api.loanEmployments.get))
    if (value) store.setQuery(api.loanEmployments.get, args, renewed(value));
}
