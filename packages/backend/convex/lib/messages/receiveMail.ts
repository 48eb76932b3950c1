import { LONGEST } from "@velto/definitions/limits";
import { wordIn } from "@velto/sequences/opt-out";
import type { Doc } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { handleReply } from "../engagement/replies";
import { peopleOf, wayOf, whoHas, whoSigns } from "../loan/loanPeople";
import { addReplyTask } from "../tasks";
import { cutText } from "../text";
import { letterText, nameOf, ownWords, withFiles } from "./letterText";
import { logLetter } from "./logLetter";
import { addLetter, isAnswer } from "./threads";
import { findLetterOwner, isKeptBy, lettersNamed } from "./whoseLetter";

type Letter = Doc<"emailMessages">;
type Attachment = string | { id: string; name: string };

export interface ArrivedMail {
  owner: Doc<"organizationMemberships">;
  /** The owner's own address. */
  to: string;
  /** Everybody whom the letter names as its readers. */
  recipients?: readonly { address: string }[] | undefined;
  from: string;
  /** As the sender calls themselves. */
  senderName?: string | undefined;
  subject: string;
  /** Plain text or a web page. */
  message: string;
  /** Names of files, which stay in the owner's mailbox; with an id where it gives them out. */
  attachments?: Attachment[] | undefined;
  /** A program has written it: it says nothing of what its sender wants. */
  isAutomatic?: boolean | undefined;
  /** The letter that it answers, as mail programs name it. */
  inReplyTo?: string | undefined;
  /** Its own name there. */
  headerId?: string | undefined;
  /** A letter that is reported again is known by it. */
  externalId?: string;
  /** When it was sent, if that wasn't just now. */
  at?: number;
}

export const isReported = async (ctx: MutationCtx, externalId: string): Promise<boolean> =>
  (await ctx.db
    .query("emailMessages")
    .withIndex("by_externalId", (q) => q.eq("externalId", externalId))
    .first()) !== null;

const PAPERS: Record<string, string | undefined> = {
  pdf: "application/pdf",
  jpg: "image/jpeg",
  jpeg: "image/jpeg",
  png: "image/png",
  webp: "image/webp",
};

/** The type of a file that can become a document of a loan. Many borrowers photograph their papers. */
export const paperTypeOf = (name: string): string | undefined => PAPERS[name.split(".").at(-1)!.toLowerCase()];

const ACCEPTED = /^(accepted|aceptad[ao])\s*:/i;
const NOT_ACCEPTED = /^(declined|tentative|tentatively accepted|rechazad[ao]|provisional)\s*:/i;

/** Some calendars say it in a sentence of their own, and repeat the appointment below. A guest's note would end it otherwise. */
const SAID =
  /^.{1,100} (?:has (?:accepted|declined|replied .{1,20} to) this invitation|ha .{1,40} esta invitación)\.?\s*(?:\n|$)/i;

/** Calendars answer an invitation by a letter with a file. Other words beside it are the guest's own. */
function calendarAnswer(subject: string, text: string, attachments: Attachment[]): "yes" | "no" | undefined {
  if ((text !== "" && !SAID.test(text)) || !attachments.some((file) => /\.ics$/i.test(nameOf(file)))) return undefined;
  return ACCEPTED.test(subject) ? "yes" : NOT_ACCEPTED.test(subject) ? "no" : undefined;
}

/** Some letters go to whole offices. */
const MOST_SHOWN = 100;

/** Who got the letter. Its writer chooses the names, and could choose a borrower's: only known people are named. */
async function readersOf(
  ctx: MutationCtx,
  { owner, to, recipients = [] }: ArrivedMail,
  loan: Doc<"newLoans"> | null,
): Promise<{ name: string; address: string }[]> {
  if (recipients.length === 0) return [{ name: owner.fullName, address: to }];
  const people = loan ? await peopleOf(ctx, loan._id) : [];
  return recipients.slice(0, MOST_SHOWN).map(({ address }) => {
    const name = wayOf(address) === wayOf(to) ? owner.fullName : whoHas(people, address)?.fullName;
    return { name: name ?? "", address };
  });
}

/**
 * A letter to the loan's officer has reached another member first, and counted as theirs. The officer answers it: its
 * entry in the log and the other member's task would be a second answer.
 */
async function withdrawEarlierCopy(ctx: MutationCtx, loan: Doc<"newLoans">, { _id, from, message, timestamp }: Letter) {
  const at = Date.parse(timestamp);
  const log = await ctx.db
    .query("activities")
    .withIndex("by_loanId_happenedAt", (q) => q.eq("loanId", loan._id).eq("happenedAt", at))
    .collect();
  for (const entry of log)
    if (entry.entities.some((one) => one.kind === "email" && one.messageId === _id)) await ctx.db.delete(entry._id);
  const replies = await ctx.db
    .query("unreadReplies")
    .withIndex("by_orgId_from", (q) => q.eq("orgId", loan.orgId).eq("from", wayOf(from.address)))
    .collect();
  for (const { _id: replyId, isPrivate, words, taskId } of replies) {
    const isOnlyThis = words.every((one) => one.text === message && one.at === at);
    if (!isPrivate || !isOnlyThis) continue;
    await ctx.db.delete(replyId);
    const hasOthers = replies.some((other) => other.taskId === taskId && other._id !== replyId);
    if (taskId && !hasOthers) await ctx.db.patch(taskId, { status: "completed" });
  }
}

/** A letter joins the thread of its sender and subject, or begins one. */
export async function receiveMail(ctx: MutationCtx, arrived: ArrivedMail): Promise<void> {
  const { from, externalId, headerId, at = Date.now(), ...mail } = arrived;
  if (externalId && (await isReported(ctx, externalId))) return;
  const [subject = ""] = cutText(mail.subject, LONGEST.mailSubject);
  const [text = ""] = cutText(letterText(mail.message), LONGEST.mailText);
  const { attachments = [] } = mail;
  const message = withFiles(text, attachments);
  const papers = attachments.filter((file) => typeof file !== "string").filter(({ name }) => paperTypeOf(name));
  const comes = calendarAnswer(subject, text, attachments);
  const found = await findLetterOwner(ctx, { ...mail, member: arrived.owner, other: from, subject });
  const { owner, person, loan, isOfLoan, addressee } = found;
  // A mailbox may be connected in two companies, and a letter belongs to one of them.
  const copies = await lettersNamed(ctx, headerId ?? "");
  if (await isKeptBy(ctx, owner, copies)) return;
  const writer = person && (await whoSigns(ctx, person, { address: from, name: mail.senderName }));
  const { message: row } = await addLetter(ctx, {
    owner,
    contact: person && (await ctx.db.get(person.contactId)),
    loanId: isOfLoan ? loan?._id : undefined,
    subject,
    asksNothing: comes === "yes",
    details: {
      externalId,
      headerId,
      timestamp: new Date(at).toISOString(),
      ...(papers.length > 0 && { attachments: papers }),
    },
    letter: {
      direction: "inbound",
      from: { name: writer?.fullName ?? mail.senderName ?? "", address: from },
      message,
      to: await readersOf(ctx, { ...arrived, owner }, loan),
    },
  });
  // It is one answer, also when other members have a copy of it.
  const threads = await Promise.all(copies.map(({ threadId }) => ctx.db.get(threadId)));
  if (threads.some((thread) => thread?.orgId === owner.orgId && thread.loanId !== undefined)) return;
  if (loan && isOfLoan) for (const copy of copies) await withdrawEarlierCopy(ctx, loan, copy);
  const way = person ? wayOf(from) : undefined;
  if (loan)
    await logLetter(ctx, {
      loan,
      messageId: row._id,
      actor:
        writer?.loanId === loan._id
          ? { kind: "person", personId: writer._id }
          : { kind: "system", label: writer?.fullName ?? from },
      actionText: "sent an email",
      at,
      privateTo: isOfLoan ? undefined : owner.fullName,
      way,
    });
  if (mail.isAutomatic || comes || found.isColleague) return;
  // The subject of an answer is ours: "Stop paying rent".
  const ownText = ownWords(text) || (isAnswer(subject) ? "" : subject);
  const answer = { from, medium: "email" as const, subject };
  // The sender is unknown, so their "stop" can't be stored for anybody. The member who got the letter reads it.
  if (!loan && wordIn(ownText) === "stop")
    await addReplyTask(ctx, { orgId: owner.orgId, toId: owner._id }, { ...answer, words: [{ text: message, at }] });
  await handleReply(ctx, {
    ...answer,
    orgId: owner.orgId,
    toId: owner._id,
    text: message,
    ownText,
    at,
    senderName: writer?.fullName,
    ...(isOfLoan ? { loan, way, addressee, beforeId: found.before?._id } : person && { isPrivate: true }),
  });
}
