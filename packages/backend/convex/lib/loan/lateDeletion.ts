import { ConvexError } from "convex/values";
import type { Doc } from "../../_generated/dataModel";
import type { MemberMutationCtx } from "../functions";
import { NEWER, type Seen } from "../mergeChange";

interface Deletion {
  loan: Doc<"newLoans">;
  /** What goes, and what goes with it. */
  ids: readonly string[];
  /** "LAK-029, Bluestem": the member may be on another page when the question comes. */
  of: string;
  noun: string;
}

const MOST_CHANGES = 500;

/**
 * Whether the record stays, because its deletion had to wait for the line and a colleague has changed it meanwhile. The
 * member who deleted it is asked. `seen` says until when they saw what others changed.
 */
export async function staysAfterChange(
  ctx: MemberMutationCtx,
  seen: Seen | undefined,
  { loan, ids, of, noun }: Deletion,
): Promise<boolean> {
  if (!seen || seen.newer === "replace") return false;
  const activities = await ctx.db
    .query("activities")
    .withIndex("by_loanId_happenedAt", (q) =>
      q.eq("loanId", loan._id).gt("happenedAt", Number(seen.fields["changesUntil"])),
    )
    .order("desc")
    .take(MOST_CHANGES);
  for (const { actor, mergeKey = "" } of activities) {
    if (actor.kind !== "member" || actor.membershipId === ctx.caller.membership._id) continue;
    if (!ids.some((id) => mergeKey.includes(id))) continue;
    if (seen.newer === "keep") return true;
    const name = (await ctx.db.get(actor.membershipId))?.fullName.split(" ")[0] ?? "A colleague";
    throw new ConvexError({
      code: NEWER,
      message: `${of}: ${name} changed this ${noun}. Delete it all the same?`,
      fields: [],
    });
  }
  return false;
}
