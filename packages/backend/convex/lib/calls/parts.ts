import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";

// A call that several members were on has one record of the whole, which the loan's log shows. Each member who wasn't
// on it from beginning to end has a record of their part, with what was said while they were there.

type Call = Doc<"phoneCalls">;

/** Whether the member had the call from its beginning, and handed it on to nobody. */
export const isWhollyTheirs = (
  { membershipId, handedOnBy = [] }: Call,
  id: Id<"organizationMemberships"> | undefined,
): boolean => membershipId === id && handedOnBy.length === 0;

export const partsOf = (ctx: QueryCtx, callId: Id<"phoneCalls">): Promise<Call[]> =>
  ctx.db
    .query("phoneCalls")
    .withIndex("by_partOf", (q) => q.eq("partOf", callId))
    .collect();

/** Stores the part of a member who leaves the call. */
export async function keepPart(
  ctx: MutationCtx,
  call: Call,
  { membershipId, joinedAt, textBefore = 0 }: Doc<"phoneCallParticipants">,
  endedAt: number,
): Promise<void> {
  if (!membershipId || joinedAt === undefined) return;
  const { orgId, direction, from, to, externalNumber, displayName, loanId, isRecorded, handedOnBy = [] } = call;
  const [first = call.membershipId] = handedOnBy;
  const transcription = call.transcription?.slice(textBefore).trim();
  await ctx.db.insert("phoneCalls", {
    ...{ orgId, membershipId, direction, from, to, externalNumber, displayName, loanId, isRecorded, endedAt },
    partOf: call._id,
    status: "completed",
    terminalStatus: "completed",
    startedAt: membershipId === first ? call.startedAt : joinedAt,
    connectedAt: Math.max(joinedAt, call.connectedAt ?? 0),
    recordings: [],
    ...(transcription && { transcription }),
  });
}

/** How many milliseconds of a recording had been made at a time. */
export function recordedUntil(startedAt: number, pauses: Call["pauses"], time: number): number {
  const paused = (pauses ?? []).map(({ from, to = time }) => Math.min(to, time) - Math.max(from, startedAt));
  return Math.max(
    paused.reduce((rest, pause) => rest - Math.max(0, pause), time - startedAt),
    0,
  );
}
