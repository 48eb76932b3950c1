import type { Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { sendMail } from "./sendMail";

interface Letter {
  /** Names the occasion in letters, digits and hyphens: each administrator gets one letter about it. */
  about: string;
  subject: string;
  text: string;
}

/** For what keeps the company from working until an administrator does something about it. */
export async function writeToAdministrators(
  ctx: MutationCtx,
  orgId: Id<"organizations">,
  { about, subject, text }: Letter,
): Promise<void> {
  // Some administrators see to several companies.
  const whole = `${text}\nThis is about ${(await ctx.db.get(orgId))?.name}.\n`;
  for (const role of ["owner", "admin"] as const) {
    const members = await ctx.db
      .query("organizationMemberships")
      .withIndex("by_orgId_role_isRemoved", (q) => q.eq("orgId", orgId).eq("role", role).eq("isRemoved", false))
      .take(20);
    for (const { userId } of members) {
      const user = await ctx.db.get(userId);
      if (user?.email) await sendMail(ctx, { messageId: `${about}-${userId}`, to: user.email, subject, text: whole });
    }
  }
}
