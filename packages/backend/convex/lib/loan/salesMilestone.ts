import { furthestMilestone } from "@velto/loan/derived-standing";
import { LOAN_SALES_MILESTONES, type LoanSalesMilestone } from "@velto/loan/loan-lifecycle";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { qualifyingScore, reportsOf } from "../pricing/creditScores";

// How far the sale has come follows from what happens, and never goes back.

type Loan = Doc<"newLoans">;

/** We have written to the borrower or called ("attempted"), or they have answered us ("contacted"). */
export async function noteContact(
  ctx: MutationCtx,
  loanId: Id<"newLoans">,
  at: number,
  reached: "attempted" | "contacted",
): Promise<void> {
  const loan = await ctx.db.get(loanId);
  if (!loan) return;
  await ctx.db.patch(loanId, {
    lastContactedAt: Math.max(at, loan.lastContactedAt ?? 0),
    salesMilestone: furthestMilestone(loan.salesMilestone, reached),
  });
}

/** Whether a member has chosen the rate at which the loan is offered. */
export const isRateChosen = (before: Doc<"loanScenarios"> | null, after: Doc<"loanScenarios"> | null): boolean => {
  const chosen = after?.rate?.noteRatePercent;
  return before !== null && chosen !== undefined && chosen !== before.rate?.noteRatePercent;
};

/** The loan after a change of its people, home, terms, income or credit. */
export async function withMilestone(ctx: QueryCtx, loan: Loan, isPresented: boolean): Promise<Loan> {
  const reached = isPresented ? "presented" : (await isQualified(ctx, loan)) ? "qualified" : undefined;
  const salesMilestone = furthestMilestone(loan.salesMilestone, reached);
  return salesMilestone === loan.salesMilestone ? loan : { ...loan, salesMilestone };
}

const isBefore = (milestone: LoanSalesMilestone | undefined, next: LoanSalesMilestone) =>
  milestone === undefined || LOAN_SALES_MILESTONES.indexOf(milestone) < LOAN_SALES_MILESTONES.indexOf(next);

/** Whether a price can be named to them: home, income and credit score are known. */
async function isQualified(ctx: QueryCtx, { _id, stage, salesMilestone, ...loan }: Loan): Promise<boolean> {
  if (stage !== "lead" || !isBefore(salesMilestone, "qualified")) return false;
  const home = loan.subjectPropertyId && (await ctx.db.get(loan.subjectPropertyId));
  const scenario = loan.activeScenarioId && (await ctx.db.get(loan.activeScenarioId));
  if (!home?.state || !scenario) return false;
  if (!(home.estimatedValue ?? home.purchasePrice ?? scenario.purchasePriceAmountCents)) return false;
  const income = await ctx.db
    .query("loanIncomes")
    .withIndex("by_loanId", (q) => q.eq("loanId", _id))
    .filter((q) => q.gt(q.field("monthlyAmountCents"), 0))
    .first();
  if (!income) return false;
  const { creditScore } = scenario.qualification ?? {};
  return Boolean(creditScore ?? qualifyingScore(await reportsOf(ctx, _id, Date.now()), "classicFico"));
}
