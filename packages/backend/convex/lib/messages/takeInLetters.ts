import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { recordActivity } from "../loan/activity";
import { isUnproven, wayOf } from "../loan/loanPeople";
import { noteContact } from "../loan/salesMilestone";
import { itemOf } from "./threads";

const LATEST = 20;

/** Who stands on a loan is no stranger any more: what came with their letters can be filed there. A form proves nothing. */
export async function joinLetters(ctx: MutationCtx, person: Doc<"loanPeople">): Promise<void> {
  const { orgId, contactId, loanId, email = "" } = person;
  const address = wayOf(email);
  if (!address || isUnproven(person, address)) return;
  const threads = await ctx.db
    .query("emailThreads")
    .withIndex("by_orgId_strangerAddress_topic", (q) => q.eq("orgId", orgId).eq("strangerAddress", address))
    .take(LATEST);
  for (const { _id } of threads) await ctx.db.patch(_id, { contactId, loanId, strangerAddress: undefined });
}

/** Who writes to a member first gets their loan then: its log tells what was said. */
export async function takeInLetters(
  ctx: MutationCtx,
  membershipId: Id<"organizationMemberships">,
  { _id: personId, contactId, loanId, orgId, email = "" }: Doc<"loanPeople">,
  findTold: () => Promise<ReadonlySet<string>>,
): Promise<void> {
  const threads = await ctx.db
    .query("emailThreads")
    .withIndex("by_orgId_contactId_topic", (q) => q.eq("orgId", orgId).eq("contactId", contactId))
    .take(LATEST);
  const letters: Doc<"emailMessages">[] = [];
  for (const { _id: threadId } of threads) {
    if (!(await itemOf(ctx, membershipId, threadId))) continue;
    const latest = await ctx.db
      .query("emailMessages")
      .withIndex("by_threadId_timestamp", (q) => q.eq("threadId", threadId))
      .order("desc")
      .take(LATEST);
    letters.push(...latest.filter(({ from }) => wayOf(from.address) === wayOf(email)));
  }
  // An address is stored while it is typed: most letters of it change nothing here.
  const told = letters.length > 0 ? await findTold() : new Set();
  for (const { _id: messageId, timestamp } of letters) {
    if (told.has(messageId)) continue;
    const happenedAt = Date.parse(timestamp);
    await recordActivity(ctx, {
      loan: { _id: loanId, orgId },
      actor: { kind: "person", personId },
      actionText: "sent an email",
      event: { kind: "messaged" },
      entities: [{ kind: "email", messageId }],
      happenedAt,
    });
    await noteContact(ctx, loanId, happenedAt, "contacted");
  }
}
