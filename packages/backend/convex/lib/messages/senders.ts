import { noSendingReason } from "@velto/definitions/phone-numbers";
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";

/** The number that a member's texts come from, whether it can send yet or not. */
export async function textNumber(
  ctx: QueryCtx,
  membershipId: Id<"organizationMemberships">,
): Promise<Doc<"telephonyNumbers"> | null> {
  const numbers = await ctx.db
    .query("telephonyNumbers")
    .withIndex("by_assignment_membershipId", (q) => q.eq("assignment.membershipId", membershipId))
    .collect();
  return numbers.find(isReady) ?? numbers[0] ?? null;
}

export const isReady = ({ enabled, smsReady }: Doc<"telephonyNumbers">) => enabled && smsReady;

export const disabledReason = (number: Doc<"telephonyNumbers"> | null): string | null =>
  noSendingReason(number && { ready: isReady(number) });

/** The contact with this number who doesn't want texts, if there is one. */
export const optedOut = (ctx: QueryCtx, orgId: Id<"organizations">, phone: string): Promise<Doc<"contacts"> | null> =>
  ctx.db
    .query("contacts")
    .withIndex("by_orgId_phone", (q) => q.eq("orgId", orgId).eq("phone", phone))
    .filter((q) => q.and(q.neq(q.field("optOutText"), undefined), q.neq(q.field("optOutText"), "")))
    .first();

export const OPTED_OUT = "This contact has opted out of text messages.";
