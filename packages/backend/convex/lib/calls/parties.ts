import { personKey } from "@velto/utils/app-color";
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { contactsAt } from "../loan/loanPeople";
import { whoSeesTo } from "../organization/takeOver";

type Number = Doc<"telephonyNumbers">;

export async function numberRow(ctx: QueryCtx, number: string): Promise<Number | null> {
  const rows = await ctx.db
    .query("telephonyNumbers")
    .withIndex("by_number", (q) => q.eq("number", number))
    .collect();
  return rows.find(({ enabled, voiceReady }) => enabled && voiceReady) ?? null;
}

/** The number that a member's own calls come from. */
export async function personalNumber(ctx: QueryCtx, membershipId: Id<"organizationMemberships">) {
  const rows = await ctx.db
    .query("telephonyNumbers")
    .withIndex("by_assignment_membershipId", (q) => q.eq("assignment.membershipId", membershipId))
    .collect();
  return rows.find(({ enabled, voiceReady }) => enabled && voiceReady)?.number;
}

/** The organisation's number for calls that no member makes by hand. */
export async function systemNumber(ctx: QueryCtx, orgId: Id<"organizations">) {
  const rows = await ctx.db
    .query("telephonyNumbers")
    .withIndex("by_orgId_assignment_type", (q) => q.eq("orgId", orgId).eq("assignment.type", "system"))
    .collect();
  return rows.find(({ enabled, voiceReady }) => enabled && voiceReady)?.number;
}

interface Party {
  displayName?: string;
  loan?: Doc<"newLoans">;
}

/** Several may share a number, and some rows only keep its wish for no texts: people with a name come first. */
export async function contactAt(
  ctx: QueryCtx,
  orgId: Id<"organizations">,
  phone: string,
  preferred?: Id<"contacts">,
): Promise<Doc<"contacts"> | null> {
  const known = preferred && (await ctx.db.get(preferred));
  if (known?.orgId === orgId && known.phone === phone) return known;
  const named = await ctx.db
    .query("contacts")
    .withIndex("by_orgId_phone", (q) => q.eq("orgId", orgId).eq("phone", phone))
    .filter((q) => q.and(q.neq(q.field("fullName"), undefined), q.neq(q.field("fullName"), "")))
    .first();
  // Who has given another number for a later loan is still reached at that of the first one.
  return named ?? (await contactsAt(ctx, orgId, phone))[0] ?? null;
}

/** Borrowers call from home as well, where a couple has one telephone. */
async function contactAtHome(ctx: QueryCtx, orgId: Id<"organizations">, phone: string) {
  const people = await ctx.db
    .query("loanPeople")
    .withIndex("by_orgId_homePhone", (q) => q.eq("orgId", orgId).eq("homePhone", phone))
    .order("desc")
    .take(10);
  const person = people.find(({ borrower }) => borrower?.isPrimary) ?? people[0];
  return person ? ctx.db.get(person.contactId) : null;
}

/** Whose telephone it is, in their pocket or at home. */
export async function callerAt(ctx: QueryCtx, orgId: Id<"organizations">, number: string) {
  const known = await contactAt(ctx, orgId, number);
  return known?.fullName ? known : ((await contactAtHome(ctx, orgId, number)) ?? known);
}

/** A colleague, or a contact. */
async function personAt(
  ctx: QueryCtx,
  orgId: Id<"organizations">,
  number: string,
): Promise<{ displayName?: string; contactId?: Id<"contacts">; key: string }> {
  const own = await numberRow(ctx, number);
  if (own?.orgId === orgId && own.assignment.type === "personal") {
    const { membershipId } = own.assignment;
    return { displayName: (await ctx.db.get(membershipId))?.fullName, key: membershipId };
  }
  const contact = await callerAt(ctx, orgId, number);
  const key = personKey({ email: contact?.email, phone: contact?.phone ?? number });
  return { displayName: contact?.fullName, contactId: contact?._id, key };
}

/**
 * A contact on the loan that a member talks about with them: the latest that the member works on, else the one they were last
 * heard of on.
 */
export async function personFor(
  ctx: QueryCtx,
  contactId: Id<"contacts">,
  membershipId?: Id<"organizationMemberships">,
): Promise<Doc<"loanPeople"> | null> {
  const people = await ctx.db
    .query("loanPeople")
    .withIndex("by_contactId", (q) => q.eq("contactId", contactId))
    .order("desc")
    .collect();
  if (people.length < 2 || !membershipId) return people[0] ?? null;
  const loans = await Promise.all(people.map(({ loanId }) => ctx.db.get(loanId)));
  const own = loans.findIndex((loan) => loan?.assignedLoanOfficerId === membershipId && isInWork(loan));
  return people[Math.max(0, own)]!;
}

const isInWork = ({ state, closedAt }: Doc<"newLoans">) =>
  closedAt === undefined && (state === "active" || state === "paused");

/** Who is behind a number: a colleague, or a contact with the loan that this member talks about with them. */
export async function partyAt(
  ctx: QueryCtx,
  orgId: Id<"organizations">,
  number: string,
  membershipId?: Id<"organizationMemberships">,
): Promise<Party> {
  const { displayName, contactId } = await personAt(ctx, orgId, number);
  const person = contactId && (await personFor(ctx, contactId, membershipId));
  const loan = person && (await ctx.db.get(person.loanId));
  return { ...(displayName && { displayName }), ...(loan && { loan }) };
}

/** Who called before anybody knew them may be known by now. Lists ask for it: it reads no loan, which changes all day. */
export async function personOnCall(
  ctx: QueryCtx,
  { _id, orgId, displayName, externalNumber }: Doc<"phoneCalls">,
): Promise<{ displayName: string | undefined; personKey: string }> {
  if (!externalNumber) return { displayName, personKey: _id };
  const person = await personAt(ctx, orgId, externalNumber);
  return { displayName: displayName || person.displayName, personKey: person.key };
}

/** What tells somebody who is on a call from others. */
export const keyAt = async (ctx: QueryCtx, orgId: Id<"organizations">, number: string): Promise<string> =>
  (await personAt(ctx, orgId, number)).key;

/** Who gets a call or text to one of the organisation's numbers, and whom it is from. */
export async function arrivalAt(
  ctx: QueryCtx,
  { orgId, assignment }: Number,
  from: string,
): Promise<(Party & { member: Doc<"organizationMemberships"> }) | undefined> {
  const holderId = assignment.type === "personal" ? assignment.membershipId : undefined;
  const { loan } = await partyAt(ctx, orgId, from);
  const member = await whoSeesTo(ctx, { orgId, loan, holderId });
  return member && { member, ...(await partyAt(ctx, orgId, from, member._id)) };
}
