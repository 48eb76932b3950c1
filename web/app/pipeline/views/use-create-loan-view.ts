import { api } from "@velto/backend/convex/_generated/api";
import { DEFAULT_LIST_DISPLAY_PROPERTIES, type LoanTableDisplay } from "@velto/loan/views/display";
import type { Id } from "@velto/backend/convex/_generated/dataModel";
import { useMutation } from "convex/react";
import { useFastQuery } from "@/lib/data/queries";
import { failureSentence } from "@/lib/data/readable-error";
import { pendingLoanViews } from "./pending-loan-views";
import type { NewLoanView } from "./saved-views";
import { getLoanViewsPath } from "@/app/pipeline/list/scope";
import { useRouter } from "@/lib/navigation/router-context";

const FAILURE = "Couldn't save the view. Try again.";

export interface LoanViewDraft extends Pick<
  NewLoanView,
  "name" | "description" | "scope" | "filters" | "loanView" | "icon"
> {
  /** The team whose loans the view shows, or else `loanScope` says whose. */
  team?: { identifier: string; _id?: Id<"teams"> };
  loanScope?: NewLoanView["loanScope"];
  display: LoanTableDisplay;
}

/**
 * Saves a view without waiting for the backend: the member goes to the list where it belongs and finds it there, marked
 * as being saved. `onFailure` gets the backend's sentence when it was refused.
 */
export function useCreateLoanView() {
  const member = useFastQuery(api.organizationMemberships.getSelf, {});
  const create = useMutation(api.views.create);
  const router = useRouter();

  return async ({ team, loanScope, display, ...draft }: LoanViewDraft, onFailure: (message: string) => void) => {
    const view = {
      ...draft,
      ...(!team && { loanScope: draft.scope === "organization" ? "organization" : (loanScope ?? "assigned") }),
      // Lists read the table's display only; the rest is what every stored view carries.
      displayOptions: { displayProperties: [...DEFAULT_LIST_DISPLAY_PROPERTIES], groupBy: "status", table: display },
      isTeamDefault: false,
    } satisfies NewLoanView;
    const key = crypto.randomUUID();
    const now = Date.now();
    pendingLoanViews.add({
      key,
      teamIdentifier: team?.identifier,
      row: {
        ...view,
        _creationTime: now,
        updatedAt: now,
        createdBy: member._id,
        isArchived: false,
        orgId: member.orgId,
        teamId: team?._id,
      },
    });
    const saving = create({ ...view, ...(team && { teamIdentifier: team.identifier }) });
    router.push(view.scope === "organization" ? "/workspace/views" : getLoanViewsPath(pathTeam(view.scope, team)));
    try {
      pendingLoanViews.reconcile(key, await saving);
    } catch (error) {
      pendingLoanViews.remove(key);
      onFailure(failureSentence(error, FAILURE));
    }
  };
}

/** A personal view stands among the member's own lists, also when it shows a team's loans. */
const pathTeam = (scope: NewLoanView["scope"], team: LoanViewDraft["team"]) =>
  scope === "team" ? team?.identifier : undefined;
