import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { type Caller, teamIdsOf } from "../caller";
import { findOwnRow } from "../rows";
import { canOpenLoan } from "./loanAccess";
import { personOf } from "./loanPeople";

// Only members who may open a loan know its people.

type Person = Doc<"loanPeople">;

async function isVisible(ctx: QueryCtx, viewer: Pick<Caller, "membership" | "teamIds">, { loanId }: Person) {
  const loan = await ctx.db.get(loanId);
  return loan !== null && canOpenLoan(viewer, loan);
}

/** Those of them whom this member may see. */
export async function visibleTo(
  ctx: QueryCtx,
  membershipId: Id<"organizationMemberships">,
  people: readonly Person[],
): Promise<Person[]> {
  const membership = people.length > 0 ? await ctx.db.get(membershipId) : null;
  if (!membership) return [];
  const viewer = { membership, teamIds: await teamIdsOf(ctx, membership) };
  const visible = await Promise.all(people.map((person) => isVisible(ctx, viewer, person)));
  return people.filter((_, place) => visible[place]);
}

/** A person whom the caller may see. */
export async function visibleContact(
  ctx: QueryCtx & { caller: Caller },
  contactId: string,
): Promise<Doc<"contacts"> | null> {
  const contact = await findOwnRow(ctx, "contacts", contactId);
  const person = contact && (await personOf(ctx, contact._id));
  return person && (await isVisible(ctx, ctx.caller, person)) ? contact : null;
}
