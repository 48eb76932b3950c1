import { personKey } from "@velto/utils/app-color";
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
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
  const contacts = await ctx.db
    .query("contacts")
    .withIndex("by_orgId_phone", (q) => q.eq("orgId", orgId).eq("phone", phone))
    .collect();
  const named = contacts.find(({ _id }) => _id === preferred) ?? contacts.find(({ fullName }) => fullName);
  return named ?? contacts[0] ?? null;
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
  const contact = await contactAt(ctx, orgId, number);
  const key = personKey({ email: contact?.email, phone: number });
  return { displayName: contact?.fullName, contactId: contact?._id, key };
}

/** A contact on the loan they were last heard of on. */
export const latestPersonOf = (ctx: QueryCtx, contactId: Id<"contacts">): Promise<Doc<"loanPeople"> | null> =>
  ctx.db
    .query("loanPeople")
    .withIndex("by_contactId", (q) => q.eq("contactId", contactId))
    .order("desc")
    .first();

/** Who is behind a number: a colleague, or a contact with the loan it was last heard of on. */
export async function partyAt(ctx: QueryCtx, orgId: Id<"organizations">, number: string): Promise<Party> {
  const { displayName, contactId } = await personAt(ctx, orgId, number);
  const person = contactId && (await latestPersonOf(ctx, contactId));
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

/** Who gets the calls and texts to one of the organisation's numbers. */
export const answererAt = (ctx: QueryCtx, { orgId, assignment }: Number, loan: Doc<"newLoans"> | undefined) =>
  whoSeesTo(ctx, { orgId, loan, holderId: assignment.type === "personal" ? assignment.membershipId : undefined });
