import { api } from "@velto/backend/convex/_generated/api";
import type { LoanFilter, LoanViewFilter } from "@velto/loan/views/filters";
import { useMutation } from "convex/react";
import type { FunctionArgs } from "convex/server";
import { optimistic } from "@/lib/data/optimistic";
import { isListedAt, updateCachedCounts, updateCachedPages } from "./cached-lists";
import type { LoanRow } from "@/app/pipeline/list/row-data";

type Reassignment = FunctionArgs<typeof api.loans.reassign>;

export const reassignCachedLoans = optimistic<Reassignment>((store, { loanIds, toMembershipId }) => {
  const assignee = store.getQuery(api.organizationMemberships.list, {})?.find(({ _id }) => _id === toMembershipId);
  if (!assignee) return;
  const caller = store.getQuery(api.organizationMemberships.getSelf, {})?._id;
  const isSelected = ({ _id }: { _id: string }) => loanIds.some((id) => id === _id);
  const now = Date.now();

  const affected = new Map<string, LoanRow>();
  updateCachedPages(store, (rows) => {
    for (const row of rows.filter(isSelected)) if (!affected.has(row._id)) affected.set(row._id, row);
    return undefined;
  });

  updateCachedCounts(store, (view, { workspace, teamIdentifier, nowTimestamp = now }) => {
    if (workspace || teamIdentifier !== undefined) return 0;
    const listed = [...affected.values()].filter((loan) => isListedAt(loan, view, nowTimestamp));
    const leaving = listed.filter((loan) => loan.assignedLoanOfficerId === caller).length;
    return (assignee._id === caller ? listed.length : 0) - leaving;
  });

  const assignedLoanOfficer = { _id: assignee._id, image: assignee.user.image, name: assignee.fullName };
  updateCachedPages(store, (rows, { teamIdentifier, workspace, viewId, filters }) => {
    if (!rows.some(isSelected)) return undefined;
    const isPersonal = teamIdentifier === undefined && !workspace && viewId === undefined;
    const leaves = (isPersonal && assignee._id !== caller) || !filters.every((f) => showsOfficer(f, assignee._id));
    if (leaves) return rows.filter((row) => !isSelected(row));
    return rows.map((row) =>
      isSelected(row) ? { ...row, assignedLoanOfficer, assignedLoanOfficerId: assignee._id } : row,
    );
  });

  for (const { args, value } of store.getAllQueries(api.loans.workspace)) {
    if (!value || !isSelected(value.loan)) continue;
    const loan = { ...value.loan, assignedLoanOfficerId: assignee._id };
    store.setQuery(api.loans.workspace, args, { ...value, loan, assignedLoanOfficer: assignee });
  }
});

/** Whether a list with this filter still shows loans of the officer. */
function showsOfficer({ field, operator, values }: LoanFilter | LoanViewFilter, officerId: string): boolean {
  if (field !== "assignedUserId" && field !== "assignedLoanOfficer") return true;
  if (operator === "empty") return false;
  if (operator === "not_empty" || values.length === 0) return true;
  const isNamed = values.some((value) => value === officerId);
  return ["not_equals", "is_not", "is_not_any_of"].includes(operator) ? !isNamed : isNamed;
}

/** Hands loans to another member; every list and total shows it before the backend has answered. */
export const useReassignLoans = () => useMutation(api.loans.reassign).withOptimisticUpdate(reassignCachedLoans);
