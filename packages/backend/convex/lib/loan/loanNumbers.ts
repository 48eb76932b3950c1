import type { Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";

// Apart from the team, whose row nearly every screen reads.

const rowOf = ({ db }: MutationCtx, teamId: Id<"teams">) =>
  db
    .query("loanNumbers")
    .withIndex("by_teamId", (q) => q.eq("teamId", teamId))
    .unique();

/** The team's next number. A caller that takes several has those that follow it as well. */
export async function takeLoanNumber(ctx: MutationCtx, teamId: Id<"teams">, count = 1): Promise<number> {
  const row = await rowOf(ctx, teamId);
  const { next } = row ?? { next: 1 };
  if (row) await ctx.db.patch(row._id, { next: next + count });
  else await ctx.db.insert("loanNumbers", { teamId, next: next + count });
  return next;
}

/** New loans begin there at the earliest: those before are taken. */
export async function skipLoanNumbers(ctx: MutationCtx, teamId: Id<"teams">, next: number): Promise<void> {
  const row = await rowOf(ctx, teamId);
  if (!row) await ctx.db.insert("loanNumbers", { teamId, next });
  else if (row.next < next) await ctx.db.patch(row._id, { next });
}
