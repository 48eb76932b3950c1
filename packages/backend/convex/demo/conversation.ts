import type { Doc, Id } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import { recordActivity } from "../lib/loan/activity";
import { peopleOf } from "../lib/loan/loanPeople";
import { DAY } from "./facts";
import { loanWithKey } from "./loans";
import type { Member } from "./people";
import type { Demo } from "./steps";

const MINUTE = 60_000;
const DAYS = 28;

/** What a loan in underwriting is asked for, in the order in which it comes up. */
const TOPICS = [
  "the application",
  "your W-2 of last year",
  "the pay stubs of this month",
  "the purchase contract",
  "the earnest money receipt",
  "the March bank statement",
  "the second page of the savings statement",
  "the letter about the March deposit",
  "the driver licenses",
  "the credit report authorization",
  "the appraisal payment",
  "the appraisal appointment",
  "the inspection report",
  "the seller's repair list",
  "the homeowner's insurance quote",
  "the flood zone certificate",
  "the title company's contact",
  "the gift letter",
  "the rental history",
  "the employer's confirmation",
  "the rate lock agreement",
  "the loan estimate",
  "the insurance binder",
  "the closing date",
];

type Speaker = "officer" | "primary" | "secondary";
type Dialog = readonly (readonly [Speaker, (topic: string) => string])[];

const DIALOGS: readonly Dialog[] = [
  [
    ["officer", (topic) => `Good morning! Do you have a minute for ${topic}?`],
    ["primary", () => "Sure, I can look at it during lunch."],
    ["officer", () => "Perfect. A photo from your phone is fine as long as all four corners show."],
    ["primary", (topic) => `Just sent ${topic}.`],
  ],
  [
    ["secondary", (topic) => `Quick question about ${topic}: do you need it from both of us?`],
    ["officer", () => "One is enough, as long as both names are on it."],
    ["secondary", () => "They are. Uploading it now."],
    ["officer", () => "Got it, thank you. That one is checked off."],
  ],
  [
    ["officer", (topic) => `The underwriter came back to ${topic}.`],
    ["primary", () => "Is something wrong with it?"],
    [
      "officer",
      (topic) =>
        `Nothing to worry about. She would like a cleaner copy of ${topic}, because the scan cut off the date at the top. Could you download it once more from the website instead of taking a picture? Then every page has the same size, and nobody will ask again.`,
    ],
    ["primary", () => "Will do tonight when the kids are asleep."],
  ],
];

interface Talk {
  loan: Doc<"newLoans">;
  officer: Member;
  people: Doc<"loanPeople">[];
  now: number;
}

/** Four weeks of messages about one loan, each of them in its log. */
export async function addDemoConversation(ctx: MutationCtx, { orgId, members, now }: Demo): Promise<void> {
  const loan = await loanWithKey(ctx, orgId, "LAK-030");
  const officer = members.get("nora");
  if (!loan || !officer) return;
  const people = (await peopleOf(ctx, loan._id)).filter(({ borrower, mobilePhone }) => borrower && mobilePhone);
  if (people.length < 2) return;
  const talk = { loan, officer, people, now };
  await addTexts(ctx, talk);
  await addMails(ctx, talk);
}

const tell = ({ loan, officer, people }: Talk, speaker: Speaker) => {
  const person = people[speaker === "secondary" ? 1 : 0]!;
  const actor: Doc<"activities">["actor"] =
    speaker === "officer" ? { kind: "member", membershipId: officer._id } : { kind: "person", personId: person._id };
  return { loan, actor };
};

async function addTexts(ctx: MutationCtx, talk: Talk): Promise<void> {
  const { loan, officer, people, now } = talk;
  const [primary, secondary] = people as [Doc<"loanPeople">, Doc<"loanPeople">];
  const recipientKey = [primary.mobilePhone!, secondary.mobilePhone!].sort().join(",");
  const known = await ctx.db
    .query("smsConversations")
    .withIndex("by_ownerMembershipId_recipientKey", (q) =>
      q.eq("ownerMembershipId", officer._id).eq("recipientKey", recipientKey),
    )
    .first();
  if (known) return;
  const begin = now - DAYS * DAY;
  const conversationId = await ctx.db.insert("smsConversations", {
    ...{ orgId: loan.orgId, ownerMembershipId: officer._id, recipientKey, loanId: loan._id },
    ...{ state: "active", createdAt: begin, updatedAt: now },
  });
  const join = (participant: Pick<Doc<"smsParticipants">, "name" | "email" | "phoneNumber" | "entity">) =>
    ctx.db.insert("smsParticipants", {
      ...participant,
      ...{ conversationId, createdAt: begin, phone: participant.phoneNumber },
    });
  const joinPerson = ({ fullName, email = "", mobilePhone, contactId }: Doc<"loanPeople">) =>
    join({
      ...{ name: fullName ?? "", email, phoneNumber: mobilePhone! },
      entity: contactId ? { kind: "contact", contactId } : { kind: "phone" },
    });
  const own = await ctx.db
    .query("telephonyNumbers")
    .withIndex("by_assignment_membershipId", (q) => q.eq("assignment.membershipId", officer._id))
    .first();
  const participants: Record<Speaker, Id<"smsParticipants">> = {
    officer: await join({
      ...{ name: officer.fullName, email: "", phoneNumber: own?.number ?? "" },
      entity: { kind: "membership", membershipId: officer._id },
    }),
    primary: await joinPerson(primary),
    secondary: await joinPerson(secondary),
  };

  let index = 0;
  let at = begin;
  for (const [position, topic] of TOPICS.entries()) {
    at = begin + Math.round(((position + 0.4) * DAYS * DAY) / TOPICS.length);
    for (const [speaker, text] of DIALOGS[position % DIALOGS.length]!) {
      at += (7 + ((position * 5 + index * 3) % 11)) * MINUTE;
      const messageId = await ctx.db.insert("smsMessages", {
        ...{ conversationId, participantId: participants[speaker], index, createdAt: at, updatedAt: at },
        ...{ body: text(topic), attachments: [], deliveryStatus: "read" },
      });
      await recordActivity(ctx, {
        ...tell(talk, speaker),
        actionText: speaker === "officer" ? `texted ${primary.firstName} and ${secondary.firstName}` : "sent a text",
        event: { kind: "messaged" },
        entities: [{ kind: "sms", messageId }],
        happenedAt: at,
      });
      index += 1;
    }
  }
  await ctx.db.patch(conversationId, { nextIndex: index, activityAt: at });
}

const MAILS: readonly (readonly [speaker: "officer" | "primary", text: string])[] = [
  [
    "officer",
    "Hello Camila and Mateo,\n\nwelcome! Here is what we need to begin:\n\n- W-2 forms of the last two years\n- pay stubs of the last 30 days\n- bank statements of the last two months, **all pages**\n\nYou can answer this message with the files attached.\n\nNora",
  ],
  [
    "primary",
    "Hi Nora,\n\nthank you, this is clear. The statements follow tomorrow; the bank sends them on paper.\n\nCamila",
  ],
  [
    "officer",
    "Hello both,\n\nyour rate is locked at 6.375 % for 45 days. The lock covers the closing date with two weeks to spare.\n\nNora",
  ],
  ["primary", "Great news! Does the lock stay if the seller moves the closing by a week?\n\nCamila"],
  ["officer", "It does. Only a delay of more than two weeks would need an extension.\n\nNora"],
];

async function addMails(ctx: MutationCtx, talk: Talk): Promise<void> {
  const { loan, officer, people, now } = talk;
  const [person] = people as [Doc<"loanPeople">];
  const user = await ctx.db.get(officer.userId);
  const own = { name: officer.fullName, address: user?.email ?? "" };
  const other = { name: person.fullName ?? "", address: person.email ?? "" };
  const mails = MAILS.map(([speaker, message], index) => ({
    direction: speaker === "officer" ? ("outbound" as const) : ("inbound" as const),
    from: speaker === "officer" ? own : other,
    to: [speaker === "officer" ? other : own],
    timestamp: new Date(now - (MAILS.length - index) * 5 * DAY - 3 * MINUTE).toISOString(),
    message,
  }));
  const { timestamp, ...latestMessage } = mails.at(-1)!;
  const threadId = await ctx.db.insert("emailThreads", {
    ...{ orgId: loan.orgId, loanId: loan._id, contactId: person.contactId },
    ...{ subject: "Your home loan: first steps", timestamp, latestMessage },
  });
  for (const [index, mail] of mails.entries()) {
    const messageId = await ctx.db.insert("emailMessages", { threadId, ...mail });
    await recordActivity(ctx, {
      ...tell(talk, MAILS[index]![0]),
      actionText: mail.direction === "outbound" ? `e-mailed ${person.firstName}` : "sent an e-mail",
      event: { kind: "messaged" },
      entities: [{ kind: "email", messageId }],
      happenedAt: Date.parse(mail.timestamp),
    });
  }
}
