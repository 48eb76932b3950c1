import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";

// What begins by itself for each new lead that a source brings.

const allOf = (ctx: QueryCtx, orgId: Id<"organizations">): Promise<Doc<"sequences">[]> =>
  ctx.db
    .query("sequences")
    .withIndex("by_orgId", (q) => q.eq("orgId", orgId))
    .collect();

export async function activeLeadSequences(
  ctx: QueryCtx,
  orgId: Id<"organizations">,
): Promise<Doc<"outboundSequences">[]> {
  const active = (await allOf(ctx, orgId)).filter(({ isActive }) => isActive);
  const sequences = await Promise.all(
    active.flatMap(({ outboundSequenceId }) => (outboundSequenceId ? ctx.db.get(outboundSequenceId) : [])),
  );
  return sequences.filter((sequence) => sequence !== null).sort((a, b) => a.name.localeCompare(b.name));
}

type Sequence = Pick<Doc<"outboundSequences">, "_id" | "orgId">;

const startsOf = async (ctx: QueryCtx, { _id, orgId }: Sequence) =>
  (await allOf(ctx, orgId)).filter(({ outboundSequenceId }) => outboundSequenceId === _id);

export const takesNewLeads = async (ctx: QueryCtx, sequence: Sequence): Promise<boolean> =>
  (await startsOf(ctx, sequence)).some(({ isActive }) => isActive);

export async function setTakesNewLeads(ctx: MutationCtx, sequence: Sequence, isActive: boolean): Promise<void> {
  const starts = await startsOf(ctx, sequence);
  if (isActive && starts.length === 0) {
    const start = { startsOn: "leadCreated" as const, outboundSequenceId: sequence._id };
    await ctx.db.insert("sequences", { orgId: sequence.orgId, isActive, ...start });
  }
  // One is enough: each of them would enroll the lead.
  for (const [index, { _id }] of starts.entries()) await ctx.db.patch(_id, { isActive: isActive && index === 0 });
}
