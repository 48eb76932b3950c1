import type { Doc } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { recordActivity } from "../loan/activity";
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

/** A letter joins the thread of its sender and subject, or begins one. */
export async function receiveMail(ctx: MutationCtx, { owner, to, from, subject, ...mail }: ArrivedMail): Promise<void> {
  const { orgId } = owner;
  const message = letterText(mail.message);
  const contact = await ctx.db
    .query("contacts")
    .withIndex("by_orgId_email", (q) => q.eq("orgId", orgId).eq("email", from.toLowerCase()))
    .first();
  const person =
    contact &&
    (await ctx.db
      .query("loanPeople")
      .withIndex("by_contactId", (q) => q.eq("contactId", contact._id))
      .order("desc")
      .first());
  const { thread, message: row } = await addLetter(ctx, {
    ...{ owner, contact, loanId: person?.loanId, subject },
    letter: {
      ...{ direction: "inbound", from: { name: contact?.fullName ?? "", address: from }, message },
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
  await followAnswer(ctx, loan, { contact, from, medium: "email", text: message, subject });
}
