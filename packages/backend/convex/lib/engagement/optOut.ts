import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";

/**
 * The contact at this number or address who asked to hear no more from us, if there is one. Bought lists have thousands of
 * leads at "none@none.com": never look through those who share one.
 */
export function optedOut(ctx: QueryCtx, orgId: Id<"organizations">, from: string): Promise<Doc<"contacts"> | null> {
  const contacts = ctx.db.query("contacts");
  const refusing = from.includes("@")
    ? contacts.withIndex("by_orgId_email_optOutText", (q) =>
        q.eq("orgId", orgId).eq("email", from.trim().toLowerCase()).gt("optOutText", ""),
      )
    : contacts.withIndex("by_orgId_phone_optOutText", (q) =>
        q.eq("orgId", orgId).eq("phone", from).gt("optOutText", ""),
      );
  return refusing.first();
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
