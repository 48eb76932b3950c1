import { LONGEST } from "@velto/definitions/limits";
import { wordIn } from "@velto/sequences/opt-out";
import type { Doc } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { membershipsOf } from "../caller";
import { handleReply } from "../engagement/replies";
import { peopleAt, wayOf } from "../loan/loanPeople";
import { addReplyTask } from "../tasks";
import { cutText } from "../text";
import { letterText, ownWords } from "./letterText";
import { logLetter } from "./logLetter";
import { addLetter, isAnswer, threadItemOf } from "./threads";
import { findLetterOwner, lettersNamed } from "./whoseLetter";

type Attachment = string | { id: string; name: string };

export interface ArrivedMail {
  owner: Doc<"organizationMemberships">;
  /** The owner's own address. */
  to: string;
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

/** In which threads a letter stands already: people write to an officer and an assistant at once, or forward their mail. */
const threadsHaving = async (ctx: MutationCtx, headerId = "") =>
  Promise.all((await lettersNamed(ctx, headerId)).map(async ({ threadId }) => (await ctx.db.get(threadId))!));

const PAPERS: Record<string, string | undefined> = {
  pdf: "application/pdf",
  jpg: "image/jpeg",
  jpeg: "image/jpeg",
  png: "image/png",
  webp: "image/webp",
};

/** The type of a file that can become a document of a loan. Many borrowers photograph their papers. */
export const paperTypeOf = (name: string): string | undefined => PAPERS[name.split(".").at(-1)!.toLowerCase()];

const isSameName = (one: string, other = ""): boolean => one.toLowerCase() === other.trim().toLowerCase();

const LONGEST_NAMES = 500;

/** Many a letter is nothing but a pay stub: without a word of it, it would look empty. */
function withFiles(text: string, names: readonly string[]): string {
  if (names.length === 0) return text;
  const [known] = cutText(
    names.map((name) => name.replaceAll(/\s+/g, " ").trim() || "a file").join(", "),
    LONGEST_NAMES,
  );
  return `${text}\n\nAttached, in your mailbox: ${known}`.trim();
}

/** A letter joins the thread of its sender and subject, or begins one. */
export async function receiveMail(ctx: MutationCtx, arrived: ArrivedMail): Promise<void> {
  const { to, from, externalId, headerId, at = Date.now(), ...mail } = arrived;
  if (externalId && (await isReported(ctx, externalId))) return;
  const [subject = ""] = cutText(mail.subject, LONGEST.mailSubject);
  const [text = ""] = cutText(letterText(mail.message), LONGEST.mailText);
  const { attachments = [] } = mail;
  const message = withFiles(
    text,
    attachments.map((file) => (typeof file === "string" ? file : file.name)),
  );
  const papers = attachments.filter((file) => typeof file !== "string").filter(({ name }) => paperTypeOf(name));
  const found = await findLetterOwner(ctx, { ...mail, member: arrived.owner, other: from, subject });
  const { owner, person, loan, isOfLoan, addressee } = found;
  const copies = await threadsHaving(ctx, headerId);
  // A mailbox may be connected in two companies, and a letter belongs to one of them.
  const memberships = copies.length > 0 ? await membershipsOf(ctx, owner.userId) : [];
  for (const copy of copies) for (const { _id } of memberships) if (await threadItemOf(ctx, _id, copy._id)) return;
  // Couples share an address: the one who signs has written, even to the officer of the other one's loan.
  const people = person ? await peopleAt(ctx, owner.orgId, from) : [];
  const signers = people.filter(({ fullName }) => isSameName(fullName, mail.senderName));
  const writer = signers.find(({ loanId }) => loanId === person?.loanId) ?? signers[0] ?? person;
  const { message: row } = await addLetter(ctx, {
    owner,
    contact: person && (await ctx.db.get(person.contactId)),
    loanId: isOfLoan ? loan?._id : undefined,
    subject,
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
      to: [{ name: owner.fullName, address: to }],
    },
  });
  // It is one answer, also when other members have a copy of it.
  if (copies.some(({ orgId, loanId }) => orgId === owner.orgId && loanId !== undefined)) return;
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
      // An answer to what left from here for the loan stays the loan's.
      way: person && !found.before?.clientMessageId ? wayOf(from) : undefined,
    });
  if (mail.isAutomatic || found.isColleague) return;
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
    ...(isOfLoan ? { loan, addressee, beforeId: found.before?._id } : person && { isPrivate: true }),
  });
}
