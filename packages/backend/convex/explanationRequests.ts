import { formatLoanKey } from "@velto/loan/loan-key";
import { v } from "convex/values";
import { internal } from "./_generated/api";
import { findCaller } from "./lib/caller";
import { fail } from "./lib/errors";
import { fileSignature } from "./lib/files/seal";
import { internalMutation, internalQuery, memberAction } from "./lib/functions";
import { byCaller, recordActivity } from "./lib/loan/activity";
import { loanById } from "./lib/loan/loanAccess";
import { borrowerPortal, type LetterRequest } from "./partners/borrowerPortal";

const vRequest = { loanId: v.id("newLoans"), personId: v.id("loanPeople"), prompt: v.string() };

/** Asks a borrower for a letter of explanation. Nobody reads that it was done before the portal has it. */
export const createForLoanPerson = memberAction({
  right: "staff",
  args: vRequest,
  handler: async (ctx, request): Promise<null> => {
    const letter: Omit<LetterRequest, "id"> = await ctx.runQuery(internal.explanationRequests.prepare, request);
    // The same question is meant as one on the same day.
    const today = new Date().toISOString().slice(0, 10);
    const id = fileSignature("letter", request.loanId, request.personId, letter.prompt, today);
    await borrowerPortal().askForLetter({ id, ...letter });
    return ctx.runMutation(internal.explanationRequests.keep, { ...request, prompt: letter.prompt });
  },
});

export const prepare = internalQuery({
  args: vRequest,
  handler: async (ctx, { loanId, personId, prompt }): Promise<Omit<LetterRequest, "id">> => {
    const loan = await loanById({ ...ctx, caller: await findCaller(ctx) }, loanId);
    const person = await ctx.db.get(personId);
    if (person?.loanId !== loan._id) fail("This person isn't on the loan.");
    return {
      loanId,
      loanKey: formatLoanKey(loan),
      borrower: { name: person.fullName, email: person.email, phone: person.mobilePhone },
      prompt: prompt.trim() || fail("Enter what the letter should explain."),
    };
  },
});

export const keep = internalMutation({
  args: vRequest,
  handler: async (ctx, request): Promise<null> => {
    const caller = await findCaller(ctx);
    const loan = await loanById({ ...ctx, caller }, request.loanId);
    const person = await ctx.db.get(request.personId);
    const createdBy = caller.membership._id;
    await ctx.db.insert("explanationRequests", { ...request, orgId: loan.orgId, createdBy, status: "requested" });
    await recordActivity(ctx, {
      loan,
      actor: byCaller({ caller }),
      actionText: `asked ${person?.fullName || "a borrower"} for a letter of explanation`,
      event: { kind: "explanationRequested" },
    });
    return null;
  },
});
