import type { Doc } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";

const sessionByAuthId = (ctx: QueryCtx, authId: string) =>
  ctx.db
    .query("sessions")
    .withIndex("by_authId", (q) => q.eq("authId", authId))
    .unique();

export async function mirrorSession(
  ctx: MutationCtx,
  authId: string,
  row: { expiresAt: string; userId: string } | null,
) {
  const known = await sessionByAuthId(ctx, authId);
  const session = row && { expiresAt: Date.parse(row.expiresAt), userAuthId: row.userId };
  if (known && session) await ctx.db.patch(known._id, session);
  else if (known) await ctx.db.delete(known._id);
  else if (session) await ctx.db.insert("sessions", { authId, ...session });
}

/** A sign-in that hasn't ended, by its id in the sign-in service. */
export async function openSession(ctx: QueryCtx, authId: string): Promise<Doc<"sessions"> | null> {
  const session = await sessionByAuthId(ctx, authId);
  return session && session.expiresAt > Date.now() ? session : null;
}
