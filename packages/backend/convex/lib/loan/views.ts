import { getLoanViewScope } from "@velto/loan/views/views";
import type { Doc } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { type Caller, hasRight } from "../caller";
import { findOwnRow } from "../rows";

export function mayUseTeam(caller: Caller, team: Doc<"teams">): boolean {
  return caller.teamIds.includes(team._id) || hasRight(caller, "manage");
}

/** The view, unless it is archived or somebody else's. */
export async function visibleView(
  ctx: QueryCtx & { caller: Caller },
  id: string | undefined,
): Promise<Doc<"loanViews"> | null> {
  const { caller } = ctx;
  const view = await findOwnRow(ctx, "loanViews", id);
  if (!view || view.isArchived || caller.role === "borrower") return null;
  switch (getLoanViewScope(view)) {
    case "personal":
      return view.createdBy === caller.membership._id ? view : null;
    case "team": {
      const team = await findOwnRow(ctx, "teams", view.teamId);
      return team && mayUseTeam(caller, team) ? view : null;
    }
    case "organization":
      return hasRight(caller, "admin") ? view : null;
  }
}
