import type { Doc } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { isUnproven, wayOf } from "../loan/loanPeople";
import { noteContact } from "../loan/salesMilestone";
import { whoSeesTo } from "../organization/takeOver";
import { logLetter } from "./logLetter";
import { threadItemOf, lettersOf } from "./threads";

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
  const officer = threads.length > 0 && (await whoSeesTo(ctx, { orgId, loan: await ctx.db.get(loanId) }));
  for (const { _id } of threads) {
    const isOfLoan = officer && (await threadItemOf(ctx, officer._id, _id)) !== null;
    await ctx.db.patch(_id, { contactId, loanId: isOfLoan ? loanId : undefined, strangerAddress: undefined });
  }
}

/** A borrower may write to a member before their loan is entered: its log then gets what was said. */
export async function takeInLetters(
  ctx: MutationCtx,
  { _id: membershipId, fullName }: Doc<"organizationMemberships">,
  { _id: personId, contactId, loanId, orgId, email = "" }: Doc<"loanPeople">,
  findTold: () => Promise<ReadonlySet<string>>,
): Promise<void> {
  const threads = await ctx.db
    .query("emailThreads")
    .withIndex("by_orgId_contactId_topic", (q) => q.eq("orgId", orgId).eq("contactId", contactId))
    .take(LATEST);
  const letters: (Doc<"emailMessages"> & { isOfLoan: boolean })[] = [];
  for (const { _id: threadId, loanId: about } of threads) {
    if (!(await threadItemOf(ctx, membershipId, threadId))) continue;
    for (const letter of await lettersOf(ctx, threadId).take(LATEST))
      if (wayOf(letter.from.address) === wayOf(email)) letters.push({ ...letter, isOfLoan: about === loanId });
  }
  // An address is stored while it is typed: most letters of it change nothing here.
  const told = letters.length > 0 ? await findTold() : new Set();
  for (const { _id: messageId, timestamp, isOfLoan } of letters) {
    if (told.has(messageId)) continue;
    const at = Date.parse(timestamp);
    await logLetter(ctx, {
      loan: { _id: loanId, orgId },
      messageId,
      actor: { kind: "person", personId },
      actionText: "sent an email",
      at,
      privateTo: isOfLoan ? undefined : fullName,
    });
    if (isOfLoan) await noteContact(ctx, loanId, at, "contacted");
  }
}
