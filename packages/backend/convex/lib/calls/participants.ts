import type { ParticipantLabel } from "@velto/voice/exchange/reports";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import type { Caller } from "../caller";
import type { NewRow } from "../rows";

type Call = Doc<"phoneCalls">;
type Participant = Doc<"phoneCallParticipants">;

export function callParticipantsOf(ctx: QueryCtx, voiceCallId: Id<"phoneCalls">): Promise<Participant[]> {
  return ctx.db
    .query("phoneCallParticipants")
    .withIndex("by_voiceCallId_sequenceNumber", (q) => q.eq("voiceCallId", voiceCallId))
    .collect();
}

/** The member's places on live calls that they have placed or answered, at whichever computer. */
export async function placesOf(ctx: QueryCtx, membershipId: Id<"organizationMemberships">): Promise<Participant[]> {
  const places = await ctx.db
    .query("phoneCallParticipants")
    .withIndex("by_membershipId", (q) => q.eq("membershipId", membershipId))
    .collect();
  return places.filter(({ label, status }) => label === "caller" || status === "connected");
}

type NewParticipant = Pick<NewRow<"phoneCallParticipants">, "label" | "displayName"> &
  Partial<Pick<NewRow<"phoneCallParticipants">, "requestId" | "membershipId" | "phoneNumber" | "legId">>;

/** Rings until it is heard of. */
export async function addParticipants(
  ctx: MutationCtx,
  { _id: voiceCallId, orgId }: Pick<Call, "_id" | "orgId">,
  participants: readonly NewParticipant[],
): Promise<Id<"phoneCallParticipants">[]> {
  const last = (await callParticipantsOf(ctx, voiceCallId)).at(-1)?.sequenceNumber ?? 0;
  return Promise.all(
    participants.map((participant, index) =>
      ctx.db.insert("phoneCallParticipants", {
        ...participant,
        voiceCallId,
        orgId,
        status: "ringing",
        held: false,
        muted: false,
        speaking: false,
        sequenceNumber: last + 1 + index,
      }),
    ),
  );
}

export async function participantByLabel(
  ctx: QueryCtx,
  voiceCallId: Id<"phoneCalls">,
  label: ParticipantLabel,
): Promise<Participant | undefined> {
  return (await callParticipantsOf(ctx, voiceCallId)).findLast((each) => each.label === label);
}

/** The call for its owner and for every member who is on it. */
export async function visibleCall(ctx: QueryCtx & { caller: Caller }, id: string): Promise<Call | null> {
  const callId = ctx.db.normalizeId("phoneCalls", id);
  const call = callId && (await ctx.db.get(callId));
  const { membership, organization } = ctx.caller;
  if (!call || call.orgId !== organization._id) return null;
  if (call.membershipId === membership._id) return call;
  const isOn = (await callParticipantsOf(ctx, call._id)).some((each) => each.membershipId === membership._id);
  return isOn ? call : null;
}
