import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { latestPersonOf } from "../calls/parties";
import { loansWithKey, mailKey } from "../leads/leadKeys";
import { recordActivity } from "../loan/activity";
import { peopleOf } from "../loan/loanPeople";
import { whoSeesTo } from "../organization/takeOver";
import { followAnswer } from "../sequences/answers";
import { letterText } from "./letterText";
import { addLetter } from "./threads";

export interface ArrivedMail {
  owner: Doc<"organizationMemberships">;
  /** The owner's own address. */
  to: string;
  from: string;
  subject: string;
  /** Plain text or a web page. */
  message: string;
}

/** Who came back with another address is known by the first one, and the new one stands on their later loan. */
async function contactAtAddress(ctx: QueryCtx, orgId: Id<"organizations">, address: string) {
  const contact = await ctx.db
    .query("contacts")
    .withIndex("by_orgId_email", (q) => q.eq("orgId", orgId).eq("email", address))
    .first();
  if (contact) return contact;
  for (const loanId of await loansWithKey(ctx, orgId, mailKey(address))) {
    const people = await peopleOf(ctx, loanId);
    const person = people.find(({ email }) => email?.trim().toLowerCase() === address);
    if (person) return ctx.db.get(person.contactId);
  }
  return null;
}

/** A letter joins the thread of its sender and subject, or begins one. */
export async function receiveMail(ctx: MutationCtx, arrived: ArrivedMail): Promise<void> {
  const { to, from, subject, ...mail } = arrived;
  const { orgId } = arrived.owner;
  const message = letterText(mail.message);
  const contact = await contactAtAddress(ctx, orgId, from.toLowerCase());
  const person = contact && (await latestPersonOf(ctx, contact._id));
  const holder = { orgId, holderId: arrived.owner._id, loan: person && (await ctx.db.get(person.loanId)) };
  const owner = (await whoSeesTo(ctx, holder)) ?? arrived.owner;
  const { thread, message: row } = await addLetter(ctx, {
    owner,
    contact,
    loanId: person?.loanId,
    subject,
    letter: {
      direction: "inbound",
      from: { name: contact?.fullName ?? "", address: from },
      message,
      to: [{ name: owner.fullName, address: to }],
    },
  });
  const loan = thread.loanId && (await ctx.db.get(thread.loanId));
  if (!loan) return;
  await recordActivity(ctx, {
    loan,
    actor: person ? { kind: "person", personId: person._id } : { kind: "system", label: from },
    actionText: "sent an e-mail",
    event: { kind: "messaged" },
    entities: [{ kind: "email", messageId: row._id }],
  });
  await followAnswer(ctx, loan, { contact, from, toId: owner._id, medium: "email", text: message, subject });
}
