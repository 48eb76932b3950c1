import { api } from "@velto/backend/convex/_generated/api";
import { useFastQuery } from "@/lib/data/queries";
import { pendingLoanViews } from "./pending-loan-views";
import { getLoanViewScope } from "@velto/loan/views/views";
import type { SavedLoanView } from "./saved-views";
import { type LoanListScope, scopeArguments } from "@/app/pipeline/list/scope";

function viewScope({ teamIdentifier, workspace }: LoanListScope): ReturnType<typeof getLoanViewScope> {
  if (workspace) return "organization";
  return teamIdentifier === undefined ? "personal" : "team";
}

export function useLoanViews(scope: LoanListScope): SavedLoanView[] {
  const views = useFastQuery(api.views.listAvailable, scopeArguments(scope));
  return views.filter((view) => getLoanViewScope(view) === viewScope(scope));
}

/** The member's views of a list that are still being saved. */
export function usePendingLoanViews(scope: LoanListScope, views: readonly SavedLoanView[]) {
  const member = useFastQuery(api.organizationMemberships.getSelf, {});
  return pendingLoanViews
    .useRows(views)
    .filter(
      ({ row, teamIdentifier }) =>
        row.orgId === member.orgId &&
        row.createdBy === member._id &&
        row.scope === viewScope(scope) &&
        (row.scope !== "team" || teamIdentifier === scope.teamIdentifier),
    );
}
