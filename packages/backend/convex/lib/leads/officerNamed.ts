import { worksHere } from "@velto/definitions/rights";
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { membershipOf } from "../caller";

/** The member whom a lead names by address. */
export async function officerNamed(
  ctx: QueryCtx,
  orgId: Id<"organizations">,
  email = "",
): Promise<Doc<"organizationMemberships"> | undefined> {
  const user = await ctx.db
    .query("users")
    .withIndex("by_email", (q) => q.eq("email", email.toLowerCase()))
    .first();
  const member = user && (await membershipOf(ctx, user._id, orgId));
  return member && worksHere(member) ? member : undefined;
}
