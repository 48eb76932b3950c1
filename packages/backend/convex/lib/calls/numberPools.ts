import { worksHere } from "@velto/definitions/rights";
import { internal } from "../../_generated/api";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { fail } from "../errors";

export type Assignment = Doc<"telephonyNumbers">["assignment"];

type Number = Doc<"telephonyNumbers">;

export const canText = ({ enabled, smsReady }: Number): boolean => enabled && smsReady;
export const canCall = ({ enabled, voiceReady }: Number): boolean => enabled && voiceReady;

/** A rented number of any organisation, ready or not. */
export const numberRow = (ctx: QueryCtx, number: string): Promise<Number | null> =>
  ctx.db
    .query("telephonyNumbers")
    .withIndex("by_number", (q) => q.eq("number", number))
    .first();

/** Texts and calls that no member sends or places by hand leave from these. */
export const systemNumbers = (ctx: QueryCtx, orgId: Id<"organizations">): Promise<Number[]> =>
  ctx.db
    .query("telephonyNumbers")
    .withIndex("by_orgId_assignment_type", (q) => q.eq("orgId", orgId).eq("assignment.type", "system"))
    .collect();

/** The member's own number, for texts and calls, ready or not. */
export const numberOf = (ctx: QueryCtx, membershipId: Id<"organizationMemberships">): Promise<Number | null> =>
  ctx.db
    .query("telephonyNumbers")
    .withIndex("by_assignment_membershipId", (q) => q.eq("assignment.membershipId", membershipId))
    .first();

/** The member whose number it is to be, or null for the system pool. Former members and borrowers can't have one. */
export async function assigneeOf(
  ctx: QueryCtx,
  orgId: Id<"organizations">,
  assignment: Assignment,
): Promise<Doc<"organizationMemberships"> | null> {
  if (assignment.type === "system") return null;
  const member = await ctx.db.get(assignment.membershipId);
  return member?.orgId === orgId && worksHere(member) ? member : fail("Choose a current member.");
}

/** Carriers let these text only after a review of their own. */
const isTollFree = (phoneNumber: string): boolean => /^\+18(00|33|44|55|66|77|88)/.test(phoneNumber);

/** Each member has one number. */
export async function checkAssignment(
  ctx: QueryCtx,
  orgId: Id<"organizations">,
  assignment: Assignment,
  numberId?: Id<"telephonyNumbers">,
): Promise<void> {
  const member = await assigneeOf(ctx, orgId, assignment);
  const own = member && (await numberOf(ctx, member._id));
  if (own && own._id !== numberId) fail(`${member.fullName || "This member"} already has a number.`);
}

/** What the organisation has registered with the telephone company. */
export async function registrationsOf(ctx: QueryCtx, orgId: Id<"organizations">) {
  const config = await ctx.db
    .query("telephonyConfigs")
    .withIndex("by_orgId", (q) => q.eq("orgId", orgId))
    .unique();
  const run =
    config?.workflowId === undefined
      ? null
      : await ctx.db
          .query("onboardingRuns")
          .withIndex("by_workflowId", (q) => q.eq("workflowId", config.workflowId!))
          .unique();
  return run?.registrations ?? {};
}

const LONGEST_SET_UP = 5 * 60_000;

/** Lets the telephone company make the number ready for its pool, however often that takes. */
export async function scheduleNumberSetUp(
  ctx: MutationCtx,
  numberId: Id<"telephonyNumbers">,
  delay = 0,
): Promise<void> {
  await ctx.db.patch(numberId, { setUpAt: Date.now() + delay + LONGEST_SET_UP });
  await ctx.scheduler.runAfter(delay, internal.numberSetUp.setUp, { numberId });
}

/** Puts a rented number into its pool, once. */
export async function keepNumber(
  ctx: MutationCtx,
  orgId: Id<"organizations">,
  number: { phoneNumber: string; providerId: string; assignment: Assignment },
): Promise<Id<"telephonyNumbers">> {
  const known = await numberRow(ctx, number.phoneNumber);
  if (known) return known._id;
  // The number is paid for: if its member has got another one meanwhile, it waits among the free ones.
  const isFree = await checkAssignment(ctx, orgId, number.assignment).then(
    () => true,
    () => false,
  );
  return ctx.db.insert("telephonyNumbers", {
    orgId,
    number: number.phoneNumber,
    assignment: isFree ? number.assignment : { type: "system" },
    assignedAt: Date.now(),
    enabled: true,
    smsReady: false,
    voiceReady: false,
    numberType: isTollFree(number.phoneNumber) ? "tollFree" : "local",
    providerId: number.providerId,
    setUpAt: Date.now() + LONGEST_SET_UP,
  });
}
