import type { Doc } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";

/** What everybody writes again and again. */
const TEXTS: Record<string, string> = {
  Introduction:
    "Hi {{primaryBorrower.firstName}}, this is {{assignedLoanOfficer.firstName}} from {{organization.name}}. When is a good time to talk about your home loan?",
  "Rate Update":
    "Hi {{primaryBorrower.firstName}}, rates moved today. Shall I run the numbers for your {{activeLoanSetup.loanAmount}} loan again?",
  "Missing Documents":
    "Hi {{primaryBorrower.firstName}}, we are still missing a document for {{subjectProperty.streetAddress}}. Can you send it today?",
  "Appointment Reminder": "Hi {{primaryBorrower.firstName}}, a reminder of our call tomorrow. Talk to you then!",
  Congratulations:
    "Congratulations, {{primaryBorrower.firstName}}! Welcome to your new home in {{subjectProperty.city}}.",
};

type Member = Pick<Doc<"organizationMemberships">, "_id" | "orgId">;

/** Everybody on the staff begins with these. */
export async function addStandardTemplates(ctx: MutationCtx, { _id: membershipId, orgId }: Member): Promise<void> {
  const known = await ctx.db
    .query("messageTemplates")
    .withIndex("by_membershipId_name", (q) => q.eq("membershipId", membershipId))
    .first();
  if (known) return;
  for (const [name, bodyText] of Object.entries(TEXTS))
    await ctx.db.insert("messageTemplates", { orgId, membershipId, name, bodyText });
}
