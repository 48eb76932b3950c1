import { timeZonesOfPhone } from "@velto/definitions/time-zones";
import { formatLoanKey } from "@velto/loan/loan-key";
import { vLoanState } from "@velto/loan/loan-lifecycle";
import { paginationOptsValidator } from "convex/server";
import { v } from "convex/values";
import type { Doc, Id } from "./_generated/dataModel";
import type { QueryCtx } from "./_generated/server";
import { timeZonesAt } from "./lib/engagement/mayContact";
import { permissionsOf } from "./lib/engagement/permissions";
import { namesOfRefused } from "./lib/engagement/refusals";
import { memberQuery } from "./lib/functions";
import { canOpenLoan } from "./lib/loan/loanAccess";
import { inTime, onePage } from "./lib/paging";
import { findOwnRow } from "./lib/rows";
import { primaryBorrowerOf } from "./lib/loan/loanPeople";
import { cutText } from "./lib/text";

// What the agent tells of many loans at once.

/** Thousands of loans share a few officers, teams and sources: each of those rows is read once. */
function rowReader({ db }: QueryCtx) {
  const known = new Map<string, Promise<string | undefined>>();
  const once = (id: string | undefined, read: () => Promise<string | undefined>) => {
    if (id !== undefined && !known.has(id)) known.set(id, read());
    return id === undefined ? undefined : known.get(id);
  };
  return async (loan: Doc<"newLoans">) => {
    const { assignedLoanOfficerId: officerId, teamId, leadSourceId } = loan;
    const [scenario, loanOfficer, team, leadSource] = await Promise.all([
      loan.activeScenarioId ? db.get(loan.activeScenarioId) : null,
      once(officerId, async () => (await db.get(officerId!))?.fullName),
      once(teamId, async () => (await db.get(teamId))?.name),
      once(leadSourceId, async () => (await db.get(leadSourceId!))?.name),
    ]);
    const { _id, stage, state, pipelineStatus, closedAt, lastContactedAt, receivedAt, anticipatedClosingDate } = loan;
    const { stageSince } = loan;
    return {
      ...{ _id, stage, state, pipelineStatus, closedAt, lastContactedAt, receivedAt, anticipatedClosingDate },
      ...{ loanOfficer, team, leadSource, stageSince },
      loanKey: formatLoanKey(loan),
      borrower: loan.borrowerName,
      purpose: loan.purpose?.kind,
      propertyState: loan.subjectPropertyState,
      loanAmountCents: scenario?.baseLoanAmountCents,
    };
  };
}

/**
 * The loans of one state that the caller may open, or only the caller's own. A total needs every page. Loans pile up
 * over the years: `changedSince` and `closedSince` leave out the older ones without reading them.
 */
export const list = memberQuery({
  right: "staff",
  otherwise: onePage([]),
  args: {
    paginationOpts: paginationOptsValidator,
    isMine: v.boolean(),
    state: vLoanState,
    changedSince: v.optional(v.number()),
    closedSince: v.optional(v.number()),
  },
  handler: async (ctx, { paginationOpts, isMine, state, changedSince = 0, closedSince }) => {
    const { membership, organization, role, teamIds } = ctx.caller;
    const [field, id] = isMine ? ["assignedLoanOfficerId", membership._id] : ["orgId", organization._id];
    const loans = ctx.db.query("newLoans");
    // Both scopes have the same indexes; the types follow the organisation's.
    const scope = [field as "orgId", id as Id<"organizations">] as const;
    const found =
      closedSince === undefined
        ? loans.withIndex(`by_${field}_state_updatedAt` as "by_orgId_state_updatedAt", (q) =>
            q
              .eq(...scope)
              .eq("state", state)
              .gte("updatedAt", changedSince),
          )
        : loans.withIndex(`by_${field}_closedAt` as "by_orgId_closedAt", (q) =>
            q.eq(...scope).gte("closedAt", closedSince),
          );
    const result = await found
      .order("desc")
      .filter((q) =>
        q.and(
          q.eq(q.field("state"), state),
          // The same rule as `canOpenLoan`.
          isMine ||
            role !== "loan_officer" ||
            q.or(
              q.eq(q.field("assignedLoanOfficerId"), membership._id),
              ...teamIds.map((teamId) => q.eq(q.field("teamId"), teamId)),
            ),
        ),
      )
      .paginate(inTime(paginationOpts));
    return { ...result, page: await Promise.all(result.page.map(rowReader(ctx))) };
  },
});

/** Only the loans named, with the borrowers' numbers and addresses. */
export const some = memberQuery({
  right: "staff",
  otherwise: [],
  args: { loanIds: v.array(v.string()) },
  handler: async (ctx, { loanIds }) => {
    const loans = await Promise.all(loanIds.map((id) => findOwnRow(ctx, "newLoans", id)));
    const open = loans.filter((loan) => loan !== null && canOpenLoan(ctx.caller, loan)) as Doc<"newLoans">[];
    const read = rowReader(ctx);
    return Promise.all(
      open.map(async (loan) => {
        const primary = await primaryBorrowerOf(ctx, loan._id);
        // In a state with two time zones, the borrower's number tells which one is likely.
        const likely = [...timeZonesOfPhone(primary?.mobilePhone), loan.subjectPropertyState && loan.timezone];
        return {
          ...(await read(loan)),
          email: loan.email,
          phone: primary?.mobilePhone || undefined,
          timeZones: (await timeZonesAt(ctx, loan, primary)).filter((zone) => likely.includes(zone)),
        };
      }),
    );
  },
});

/** What borrowers have refused, by number or address, in words. */
export const refusals = memberQuery({
  right: "staff",
  otherwise: [],
  args: { ways: v.array(v.string()) },
  handler: (ctx, { ways }) =>
    Promise.all(
      ways.map(async (way) => {
        const refused = (way && (await permissionsOf(ctx, { way }))?.refused) || [];
        if (refused.length === 0) return null;
        const said = new Set(refused.map(({ words }) => cutText(words, QUOTED)[0]));
        return `${namesOfRefused(refused.map(({ what }) => what))}: ${[...said].map((words) => `“${words}”`).join(", ")}`;
      }),
    ),
});
const QUOTED = 100;
