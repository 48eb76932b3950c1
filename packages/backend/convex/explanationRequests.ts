import { LONGEST } from "@velto/definitions/limits";
import { formatLoanKey } from "@velto/loan/loan-key";
import { literals } from "convex-helpers/validators";
import { v } from "convex/values";
import { internal } from "./_generated/api";
import type { Doc, Id } from "./_generated/dataModel";
import type { MutationCtx, QueryCtx } from "./_generated/server";
import { findCaller } from "./lib/caller";
import { fail } from "./lib/errors";
import { fileSignature } from "./lib/files/seal";
import { internalMutation, internalQuery, memberAction, memberMutation, memberQuery } from "./lib/functions";
import { byCaller, recordActivity } from "./lib/loan/activity";
import { loanById, loanByRoute, vLoanRoute } from "./lib/loan/loanAccess";
import { sendLetter } from "./lib/messages/sendLetter";
import { sendText } from "./lib/messages/sendText";
import { ownRow } from "./lib/rows";
import { borrowerPortal, hasBorrowerPortal, type LetterRequest } from "./partners/borrowerPortal";

const vRequest = {
  loanId: v.id("newLoans"),
  personId: v.id("loanPeople"),
  prompt: v.string(),
  /** How the borrower is asked; in the portal by default. */
  by: v.optional(literals("sms", "email")),
};

/** Asks a borrower for a letter of explanation. The request is recorded as sent only after it has left. */
export const createForLoanPerson = memberAction({
  right: "staff",
  args: vRequest,
  handler: async (ctx, request): Promise<null> => {
    const letter: Omit<LetterRequest, "id"> = await ctx.runQuery(internal.explanationRequests.prepare, request);
    // The same question on the same day counts as a repeat.
    const today = new Date().toISOString().slice(0, 10);
    const id = fileSignature("letter", request.loanId, request.personId, letter.prompt, today);
    if (!request.by) await borrowerPortal().askForLetter({ id, ...letter });
    return ctx.runMutation(internal.explanationRequests.keep, { ...request, prompt: letter.prompt, letterId: id });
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
  args: { ...vRequest, letterId: v.string() },
  handler: async (ctx, { by, ...request }): Promise<null> => {
    const caller = await findCaller(ctx);
    const loan = await loanById({ ...ctx, caller }, request.loanId);
    const person = (await ctx.db.get(request.personId)) ?? fail("This person isn't on the loan.");
    // A borrower who doesn't answer one way is asked the other way, and still owes a single letter.
    if (by) await write(ctx, caller.membership, person, { ...request, by });
    const isKnown = (await requestsOf(ctx, loan._id)).some(
      ({ letterId, status }) => letterId === request.letterId && status !== "settled",
    );
    if (isKnown) return null;
    const createdBy = caller.membership._id;
    await ctx.db.insert("explanationRequests", { ...request, orgId: loan.orgId, createdBy, status: "requested" });
    await recordActivity(ctx, {
      loan,
      actor: byCaller({ caller }),
      actionText: `asked ${person.fullName || "a borrower"} for a letter of explanation`,
      event: { kind: "explanationRequested" },
    });
    return null;
  },
});

interface Asked {
  by: "sms" | "email";
  loanId: Id<"newLoans">;
  letterId: string;
  prompt: string;
}

/** Without a portal, the officer's text or e-mail asks for the letter. */
async function write(
  ctx: MutationCtx,
  owner: Doc<"organizationMemberships">,
  { mobilePhone, contactId }: Doc<"loanPeople">,
  { by, loanId, letterId, prompt }: Asked,
): Promise<void> {
  const text = `Please send me a short, signed letter that explains this: ${prompt}\n\nA photo or a PDF of it is enough.`;
  if (by === "sms") {
    if (text.length > LONGEST.smsText) fail("Shorten the prompt, or send it by email.");
    const to = mobilePhone || fail("Add the borrower's mobile phone first.");
    await sendText(ctx, { owner, loanId, messageId: letterId, to, body: text });
    return;
  }
  const contact = (await ctx.db.get(contactId)) ?? fail("This person isn't on the loan.");
  const messageId = `${letterId} ${contact.email}`;
  await sendLetter(ctx, { owner, loanId, messageId, contact, subject: "A letter of explanation for your loan", text });
}

const requestsOf = ({ db }: QueryCtx, loanId: Id<"newLoans">) =>
  db
    .query("explanationRequests")
    .withIndex("by_loanId", (q) => q.eq("loanId", loanId))
    .collect();

/** Whether the company has a portal in which borrowers can be asked. */
export const hasPortal = memberQuery({
  right: "staff",
  otherwise: false,
  args: {},
  handler: async () => hasBorrowerPortal(),
});

/** The letters that a loan's borrowers still owe, the latest request last. */
export const listOwed = memberQuery({
  right: "staff",
  otherwise: [],
  args: vLoanRoute,
  handler: async (ctx, route) => {
    const owed = (await requestsOf(ctx, (await loanByRoute(ctx, route))._id)).filter(isOwed);
    return Promise.all(
      owed.map(async ({ _id, _creationTime: askedAt, personId, prompt }) => {
        return { _id, askedAt, prompt, borrower: (await ctx.db.get(personId))?.fullName || "Borrower" };
      }),
    );
  },
});

const isOwed = ({ status }: Doc<"explanationRequests">) => status === "requested";

/** Ends a request whose letter came another way or isn't needed, or that was sent by mistake. */
export const settle = memberMutation({
  right: "staff",
  args: { id: v.string(), isTakenBack: v.optional(v.boolean()) },
  handler: async (ctx, { id, isTakenBack = false }) => {
    const request = await ownRow(ctx, "explanationRequests", id);
    const loan = await loanById(ctx, request.loanId);
    const [before, after] = isTakenBack ? (["settled", "requested"] as const) : (["requested", "settled"] as const);
    if (request.status !== before) return;
    await ctx.db.patch(request._id, { status: after });
    const person = await ctx.db.get(request.personId);
    await recordActivity(ctx, {
      loan,
      actor: byCaller(ctx),
      actionText: `${isTakenBack ? "waits again" : "no longer waits"} for ${person?.fullName || "a borrower"}'s letter of explanation`,
      event: { kind: "explanationSettled" },
    });
  },
});
