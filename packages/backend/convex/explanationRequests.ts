import { v } from "convex/values";
import { byCaller, recordActivity } from "./lib/loan/activity";
import { fail } from "./lib/errors";
import { memberMutation } from "./lib/functions";
import { loanById } from "./lib/loan/loanAccess";

/** Asks a borrower for a letter of explanation. */
export const createForLoanPerson = memberMutation({
  right: "staff",
  args: { loanId: v.id("newLoans"), personId: v.id("loanPeople"), prompt: v.string() },
  handler: async (ctx, { loanId, personId, prompt }) => {
    const loan = await loanById(ctx, loanId);
    const person = await ctx.db.get(personId);
    if (person?.loanId !== loan._id) fail("This person isn't on the loan.");
    if (!prompt.trim()) fail("Enter what the letter should explain.");
    await ctx.db.insert("explanationRequests", {
      orgId: loan.orgId,
      loanId,
      personId,
      prompt: prompt.trim(),
      createdBy: ctx.caller.membership._id,
      status: "requested",
    });
    await recordActivity(ctx, {
      loan,
      actor: byCaller(ctx),
      actionText: `asked ${person.fullName || "a borrower"} for a letter of explanation`,
      event: { kind: "explanationRequested" },
    });
  },
});
