import { sameValue } from "@velto/utils/same-value";
import type { Doc } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import type { NewRow } from "../rows";

type Holders = Pick<NewRow<"pendingDials">, "officerId" | "teamId" | "propertyState">;

/** Whose loan it is, and where: by this officers find the leads that they may call among thousands of others. */
const holdersOf = (loan: Doc<"newLoans">): Holders => ({
  officerId: loan.assignedLoanOfficerId,
  teamId: loan.teamId,
  propertyState: loan.subjectPropertyState?.toLowerCase(),
});

/** A lead for the dialer. */
export const addDial = (
  ctx: MutationCtx,
  loan: Doc<"newLoans">,
  dial: Omit<NewRow<"pendingDials">, "orgId" | "loanId" | "state" | keyof Holders>,
) =>
  ctx.db.insert("pendingDials", {
    ...dial,
    ...holdersOf(loan),
    orgId: loan.orgId,
    loanId: loan._id,
    state: "queued",
  });

/** A loan that changes hands takes what waits in the dialer along. */
export async function handOverDials(ctx: MutationCtx, loan: Doc<"newLoans">, before: Doc<"newLoans">): Promise<void> {
  if (sameValue(holdersOf(loan), holdersOf(before))) return;
  const dials = await ctx.db
    .query("pendingDials")
    .withIndex("by_loanId", (q) => q.eq("loanId", loan._id))
    .collect();
  for (const { _id, state } of dials) if (state !== "ended") await ctx.db.patch(_id, holdersOf(loan));
}
