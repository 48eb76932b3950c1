import { fullNameOf, type NameParts } from "@velto/loan/people/full-name";
import { parseAnyPhone } from "@velto/utils/phone";
import { withoutAccents } from "@velto/utils/search-text";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { fail } from "../errors";
import { loansWithKey, mailKey, personKeys, phoneKey } from "../leads/leadKeys";
import { optedOut } from "../engagement/optOut";
import { type NewRow, without } from "../rows";

/** Everybody on the loan, in display order. */
export function peopleOf(ctx: QueryCtx, loanId: Id<"newLoans">): Promise<Doc<"loanPeople">[]> {
  return ctx.db
    .query("loanPeople")
    .withIndex("by_loanId_position", (q) => q.eq("loanId", loanId))
    .collect();
}

/** The loans on which a contact is the primary borrower: what is written for a loan goes to that one. */
export async function ownLoansOf(ctx: QueryCtx, contactId: Id<"contacts">): Promise<Id<"newLoans">[]> {
  const people = await ctx.db
    .query("loanPeople")
    .withIndex("by_contactId", (q) => q.eq("contactId", contactId))
    .collect();
  return people.filter(({ borrower }) => borrower?.isPrimary).map(({ loanId }) => loanId);
}

/** A loan with all others of a borrower, and of who shares one of their numbers or addresses. */
export async function withOwnLoans(
  ctx: QueryCtx,
  { _id, orgId }: Pick<Doc<"newLoans">, "_id" | "orgId">,
  ways: readonly (string | undefined)[],
  known?: Id<"contacts">,
): Promise<Id<"newLoans">[]> {
  const found = await Promise.all(ways.map(async (way) => (way ? contactsAt(ctx, orgId, way) : [])));
  const contactIds = [...(known ? [known] : []), ...found.flat().map((contact) => contact._id)];
  const others = await Promise.all([...new Set(contactIds)].map((contactId) => ownLoansOf(ctx, contactId)));
  return [...new Set([_id, ...others.flat()])];
}

/** Who is reached at a number or address: contacts, then people of loans on which an earlier one still stands. */
export async function contactsAt(ctx: QueryCtx, orgId: Id<"organizations">, from: string): Promise<Doc<"contacts">[]> {
  const isMail = from.includes("@");
  const contacts = await findContacts(ctx, orgId, isMail ? { email: from.toLowerCase() } : { phone: from });
  const key = isMail ? mailKey(from) : phoneKey(from);
  for (const loanId of await loansWithKey(ctx, orgId, key)) {
    const people = (await peopleOf(ctx, loanId)).filter((person) => Object.values(personKeys(person)).includes(key));
    for (const { contactId } of people) {
      const contact = contacts.some(({ _id }) => _id === contactId) ? null : await ctx.db.get(contactId);
      if (contact) contacts.push(contact);
    }
  }
  // A row without a name only keeps the wish to hear nothing there.
  return contacts.toSorted((a, b) => Number(!a.fullName) - Number(!b.fullName));
}

/** How somebody is reached about a loan: for a later one they may have given another address or number. */
export async function waysTo(
  ctx: QueryCtx,
  contact: Doc<"contacts">,
  loanId: Id<"newLoans"> | undefined,
): Promise<{ email: string | undefined; phone: string | undefined }> {
  const people = loanId ? await peopleOf(ctx, loanId) : [];
  const person = people.find(({ contactId }) => contactId === contact._id);
  return { email: person?.email?.trim() || contact.email, phone: person?.mobilePhone || contact.phone };
}

/** A person with the answers given so far, but never the Social Security number. */
export async function personRecord(ctx: QueryCtx, person: Doc<"loanPeople">) {
  const [declarations, demographics] = await Promise.all([
    ctx.db
      .query("loanPersonDeclarations")
      .withIndex("by_personId", (q) => q.eq("personId", person._id))
      .unique(),
    ctx.db
      .query("loanPersonDemographics")
      .withIndex("by_personId", (q) => q.eq("personId", person._id))
      .unique(),
  ]);
  return {
    ...without(person, "taxpayerIdentifier"),
    declarations: declarations ?? undefined,
    demographics: demographics ? { ...demographics.answers, ...without(demographics, "answers") } : undefined,
  };
}

type Person = Doc<"loanPeople">;

/** As the number is dialled when it is one, else as typed. */
export function storedPhone(text: string): string;
export function storedPhone(text: string | undefined): string | undefined;
export function storedPhone(text: string | undefined): string | undefined {
  return text ? (parseAnyPhone(text)?.e164 ?? text) : text;
}

const differs = (one = "", other = "") => one !== "" && other !== "" && one.toLowerCase() !== other.toLowerCase();

/** More people than share one address or number. */
const SHARED = 10;

type ContactFacts = NameParts & Pick<Person, "email" | "mobilePhone">;

/**
 * The organisation's contact with this address or number, made when there is none. Couples often share both: `others`
 * are the contacts of the people beside this one.
 */
async function contactFor(
  ctx: MutationCtx,
  orgId: Id<"organizations">,
  person: ContactFacts,
  others: readonly Id<"contacts">[],
): Promise<Id<"contacts">> {
  const email = person.email?.trim().toLowerCase() || undefined;
  const phone = storedPhone(person.mobilePhone) || undefined;
  const fields = {
    firstName: person.firstName,
    lastName: person.lastName,
    fullName: fullNameOf(person) || undefined,
    email,
    phone,
  };
  // Texts find their contact by its number, and so does the wish to get none: a new number is a contact of its own.
  const isFree = (contact: Doc<"contacts">) =>
    !others.includes(contact._id) && (!phone || !contact.phone || contact.phone === phone) && !isAnother(contact);
  // Families share a phone: the letters of one are not for the other, who may have no address yet.
  const isAnother = (contact: Doc<"contacts">) =>
    (contact.email ?? "") !== (email ?? "") && differs(contact.firstName, person.firstName);
  const found = [
    ...(email ? await findContacts(ctx, orgId, { email }) : []),
    ...(phone ? await findContacts(ctx, orgId, { phone }) : []),
  ].filter(isFree);
  const known = found.find((contact) => contact.fullName === fields.fullName) ?? found[0];
  if (!known) return ctx.db.insert("contacts", { orgId, ...fields, searchText: contactSearchText(fields) });
  const merged = { ...fields, ...definedOnly(known) };
  await ctx.db.patch(known._id, {
    firstName: merged.firstName,
    lastName: merged.lastName,
    fullName: merged.fullName,
    email: merged.email,
    phone: merged.phone,
    searchText: contactSearchText(merged),
  });
  return known._id;
}

function definedOnly<Row extends object>(row: Row): Partial<Row> {
  return Object.fromEntries(
    Object.entries(row).filter(([, value]) => value !== undefined && value !== ""),
  ) as Partial<Row>;
}

async function findContacts(
  ctx: QueryCtx,
  orgId: Id<"organizations">,
  by: { email: string } | { phone: string },
): Promise<Doc<"contacts">[]> {
  return "email" in by
    ? ctx.db
        .query("contacts")
        .withIndex("by_orgId_email", (q) => q.eq("orgId", orgId).eq("email", by.email))
        .take(SHARED)
    : ctx.db
        .query("contacts")
        .withIndex("by_orgId_phone", (q) => q.eq("orgId", orgId).eq("phone", by.phone))
        .take(SHARED);
}

export function contactSearchText({ fullName, email, phone }: Pick<Doc<"contacts">, "fullName" | "email" | "phone">) {
  return [fullName, fullName && withoutAccents(fullName), email, phone, phone?.replace(/^\+1/, "")]
    .filter(Boolean)
    .join(" ")
    .toLowerCase();
}

export type NewPerson = Omit<
  NewRow<"loanPeople">,
  "orgId" | "loanId" | "contactId" | "position" | "fullName" | "updatedAt"
>;

/** Adds someone to a loan, with the contact that messages and calls go to. */
export async function insertPerson(
  ctx: MutationCtx,
  loan: { _id: Id<"newLoans">; orgId: Id<"organizations"> },
  person: NewPerson,
  position: number,
): Promise<Id<"loanPeople">> {
  const phones = {
    mobilePhone: storedPhone(person.mobilePhone),
    homePhone: storedPhone(person.homePhone),
    workPhone: storedPhone(person.workPhone),
  };
  const others = await peopleOf(ctx, loan._id);
  const contactIds = others.map((other) => other.contactId);
  return ctx.db.insert("loanPeople", {
    ...person,
    ...phones,
    orgId: loan.orgId,
    loanId: loan._id,
    contactId: await contactFor(ctx, loan.orgId, { ...person, ...phones }, contactIds),
    position,
    fullName: fullNameOf(person),
    updatedAt: Date.now(),
  });
}

/**
 * Messages and calls go to the contact: it follows the person's name, address and mobile number. What wasn't changed may be
 * newer there, from a later loan.
 */
export async function followWithContact(ctx: MutationCtx, person: Person, before: Partial<Person>): Promise<void> {
  const contact = await ctx.db.get(person.contactId);
  if (!contact) return;
  const { firstName, lastName, fullName } = person;
  const isNew = (...fields: (keyof Person)[]) => fields.some((field) => person[field] !== before[field]);
  const fields = {
    ...(isNew("firstName", "lastName", "fullName") && { firstName, lastName, fullName: fullName || undefined }),
    ...(isNew("email") && { email: person.email?.trim().toLowerCase() || undefined }),
    ...(isNew("mobilePhone") && { phone: person.mobilePhone || undefined }),
  };
  await ctx.db.patch(contact._id, fields);
  // Who asked for no texts at the earlier number gets none there, whomever it belongs to from now on.
  const { orgId, phone, optOutText } = contact;
  const isLeft = "phone" in fields && phone !== fields.phone && parseAnyPhone(phone)?.e164 === phone;
  if (phone && isLeft && optOutText && !(await optedOut(ctx, orgId, phone))) {
    await ctx.db.insert("contacts", { orgId, phone, optOutText, searchText: "" });
  }
}

/** Fails when somebody isn't on the loan. */
export async function checkOwners(ctx: MutationCtx, loanId: Id<"newLoans">, ids: Id<"loanPeople">[]): Promise<void> {
  const people = await peopleOf(ctx, loanId);
  if (!ids.every((id) => people.some(({ _id }) => _id === id))) fail("Choose people of this loan.");
}
