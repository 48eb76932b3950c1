import type { Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";

// Apart from the team, whose row nearly every screen reads.

const rowOf = ({ db }: MutationCtx, teamId: Id<"teams">) =>
  db
    .query("loanNumbers")
    .withIndex("by_teamId", (q) => q.eq("teamId", teamId))
    .unique();

/** The team's next number. */
export async function takeLoanNumber(ctx: MutationCtx, teamId: Id<"teams">): Promise<string> {
  const row = await rowOf(ctx, teamId);
  const { next } = row ?? { next: 1 };
  if (row) await ctx.db.patch(row._id, { next: next + 1 });
  else await ctx.db.insert("loanNumbers", { teamId, next: next + 1 });
  return String(next);
}

/** New loans begin there at the earliest: those before are taken. */
export async function skipLoanNumbers(ctx: MutationCtx, teamId: Id<"teams">, next: number): Promise<void> {
  const row = await rowOf(ctx, teamId);
  if (!row) await ctx.db.insert("loanNumbers", { teamId, next });
  else if (row.next < next) await ctx.db.patch(row._id, { next });
}
