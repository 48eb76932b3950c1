import { api } from "@velto/backend/convex/_generated/api";
import { matchesLoanFilter, parseLoanFilters } from "@velto/loan/views/filters";
import type { LoanPipelineStatus } from "@velto/loan/loan-lifecycle";
import type { OptimisticLocalStore } from "convex/browser";
import type { FunctionArgs, FunctionReturnType } from "convex/server";
import { isListedAt, type LoanListArguments, updateCachedCounts, updateCachedPages } from "./cached-lists";
import type { LeadSource, LoanOfficer, LoanRow } from "@/app/pipeline/list/row-data";
import { getLoanScope, type SavedLoanView } from "@/app/pipeline/views/saved-views";

type LoanWorkspace = FunctionReturnType<typeof api.loans.workspace>;
type WorkspaceChange = FunctionArgs<typeof api.loans.updateWorkspace>;
type ChangedFields = Partial<Pick<LoanRow, "stage" | "state" | "assignedLoanOfficerId" | "acquisition">>;
type StandingOfLoan = Pick<LoanRow, "teamId" | "assignedLoanOfficerId">;

/**
 * Shows the change of one loan in every list and total at once. The loan keeps its place, and enters no list that it
 * was not in: the live results bring both.
 */
export function optimisticallyUpdateLoanList(
  store: OptimisticLocalStore,
  workspace: LoanWorkspace,
  args: WorkspaceChange,
  changed: ChangedFields,
  officer?: LoanOfficer,
  leadSource?: LeadSource,
): void {
  const now = Date.now();
  const before = workspace.loan;
  const times = {
    closedAt: args.stage === "postClosing" && before.stage !== "postClosing" ? now : before.closedAt,
    contactSortAt: before.lastContactedAt ?? now,
    updatedAt: now,
  };
  const after = { ...before, ...changed, ...times };
  const member = store.getQuery(api.organizationMemberships.getSelf, {});

  const isInScope = (
    loan: StandingOfLoan,
    { teamIdentifier, workspace: everybodys }: Pick<LoanListArguments, "teamIdentifier" | "workspace">,
    view?: SavedLoanView,
  ): boolean => {
    if (teamIdentifier !== undefined) return teamIdentifier === workspace.teamIdentifier;
    if (view?.teamId) return loan.teamId === view.teamId;
    if (everybodys || (view && getLoanScope(view) === "organization")) return true;
    return member !== undefined && loan.assignedLoanOfficerId === member._id;
  };

  updateCachedCounts(store, (view, query) => {
    const time = query.nowTimestamp ?? now;
    const counts = (loan: typeof before) => Number(isInScope(loan, query) && isListedAt(loan, view, time));
    return counts(after) - counts(before);
  });

  updateCachedPages(store, (rows, query) => {
    if (!rows.some((row) => row._id === args.loanId)) return undefined;
    const savedView = query.viewId === undefined ? undefined : store.getQuery(api.views.get, { id: query.viewId });
    if (query.viewId !== undefined && !savedView) return undefined;
    const stored = query.replaceViewFilters ? [] : (savedView?.filters ?? []);
    const filters = parseLoanFilters([...stored, ...query.filters]);
    // The backend refuses lists with the retired field, so there is nothing to keep right.
    if (!filters || filters.some(({ field }) => field === "status")) return undefined;
    const view = savedView?.loanView ?? query.view;

    return rows.flatMap((row) => {
      if (row._id !== args.loanId) return [row];
      const updated: LoanRow = {
        ...row,
        ...changed,
        ...times,
        ...(changed.assignedLoanOfficerId && { assignedLoanOfficer: officer }),
        ...(leadSource && { leadSource }),
        pipelineStatus: provisionalStatus(row, changed),
      };
      const stays =
        isInScope(updated, query, savedView ?? undefined) &&
        isListedAt(updated, view, query.nowTimestamp ?? now) &&
        filters.every((filter) => matchesLoanFilter(updated, filter));
      return stays ? [updated] : [];
    });
  });
}

/** Where the file will probably stand; submissions are the backend's to know. */
function provisionalStatus(row: LoanRow, changed: ChangedFields): LoanPipelineStatus {
  if (changed.stage === undefined && changed.state === undefined) return row.pipelineStatus;
  const { stage, state } = { ...row, ...changed };
  if (state !== "paused") return stage;
  return stage === "underwriting" ? "suspended" : "onHold";
}
