import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";

/** The contact at this number or address who asked to hear no more from us, if there is one. */
export function optedOut(ctx: QueryCtx, orgId: Id<"organizations">, from: string): Promise<Doc<"contacts"> | null> {
  const contacts = ctx.db.query("contacts");
  const known = from.includes("@")
    ? contacts.withIndex("by_orgId_email", (q) => q.eq("orgId", orgId).eq("email", from.trim().toLowerCase()))
    : contacts.withIndex("by_orgId_phone", (q) => q.eq("orgId", orgId).eq("phone", from));
  return known.filter((q) => q.and(q.neq(q.field("optOutText"), undefined), q.neq(q.field("optOutText"), ""))).first();
}

/** That wish binds all of us, whichever loan somebody comes back with. */
export async function hasOptedOut(
  ctx: QueryCtx,
  { orgId, contactId, mobilePhone, email }: Doc<"loanPeople">,
): Promise<boolean> {
  if ((await ctx.db.get(contactId))?.optOutText) return true;
  const ways = [mobilePhone, email].filter((way) => way !== undefined && way !== "");
  const found = await Promise.all(ways.map((way) => optedOut(ctx, orgId, way!)));
  return found.some((contact) => contact !== null);
}
