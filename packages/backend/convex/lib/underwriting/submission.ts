import { investorRatio } from "@velto/pricing/investor-ratio";
import { pricingFacts } from "@velto/pricing/pricing-facts";
import type { Doc } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import type { UnderwritingOrder } from "../../partners/underwriting";
import { lpaVerificationServices, underwritingConnection } from "../connections/underwritingLogins";
import { closingCosts } from "../pricing/closingCosts";
import { scenarioSource } from "../pricing/scenarioSource";
import { findingsOf } from "./runOptions";

export type Submission = Omit<UnderwritingOrder, "login">;

const inDollars = (cents: number | undefined | null) =>
  cents === undefined || cents === null ? undefined : cents / 100;

/** What the agency judges, from the same source as every other figure of the scenario. */
export async function submissionOf(
  ctx: QueryCtx,
  finding: Pick<Doc<"ausFindings">, "orgId" | "loanId" | "scenarioId" | "provider">,
) {
  const [loan, scenario] = await Promise.all([ctx.db.get(finding.loanId), ctx.db.get(finding.scenarioId)]);
  const connection = await underwritingConnection(ctx, finding.orgId, finding.provider);
  if (!loan || !scenario || !connection) return null;
  const [source, costs, earlier, employments, assets] = await Promise.all([
    scenarioSource(ctx, loan, scenario),
    closingCosts(ctx, loan, scenario),
    findingsOf(ctx, loan._id),
    ctx.db
      .query("loanEmployments")
      .withIndex("by_loanId", (q) => q.eq("loanId", loan._id))
      .collect(),
    ctx.db
      .query("loanAssets")
      .withIndex("by_loanId", (q) => q.eq("loanId", loan._id))
      .collect(),
  ]);
  const { facts, paymentAtRate } = pricingFacts(source);
  const rate = scenario.rate?.noteRatePercent;
  const payment = rate === undefined ? undefined : paymentAtRate(rate)?.total;
  const income = inDollars(source.monthlyIncomeAmountCents);
  const loanAmount = inDollars(scenario.baseLoanAmountCents ?? scenario.noteAmountCents);
  const verified = Math.round(assets.reduce((sum, { amount = 0 }) => sum + amount, 0) * 100) / 100;
  const required = Math.max(0, inDollars(costs.working.summary.cashToCloseAmountCents) ?? 0);
  const submission: Submission = {
    provider: finding.provider,
    scenarioName: scenario.name ?? "",
    borrowerName: loan.borrowerName ?? "",
    caseIdentifier: earlier.find(
      ({ provider, status, caseIdentifier }) =>
        provider === finding.provider && status === "success" && caseIdentifier !== undefined,
    )?.caseIdentifier,
    figures: {
      creditScore: source.qualifyingCreditScore,
      dtiPercent: facts.dtiPercent,
      ltvPercent: facts.ltvPercent,
      loanAmount,
      payment,
    },
    verificationServices:
      finding.provider === "freddie-mac" ? await lpaVerificationServices(ctx, finding.orgId) : undefined,
    isSalaried: employments.length > 0 && employments.every((job) => !job.selfEmployedIndicator),
  };
  const debtRatio = (percent: number | undefined) =>
    percent === undefined ? undefined : investorRatio(percent, finding.provider === "freddie-mac" ? "down" : "up");
  const qualification: NonNullable<Doc<"ausFindings">["qualification"]> = {
    usedCreditScore: source.qualifyingCreditScore,
    housingExpenseRatio: debtRatio(payment !== undefined && income ? (payment / income) * 100 : undefined),
    totalDebtExpenseRatio: debtRatio(facts.dtiPercent),
    loanToValueRatio: facts.ltvPercent === undefined ? undefined : investorRatio(facts.ltvPercent),
    totalLoanAmount: loanAmount,
    totalMonthlyIncome: income,
    totalLiabilitiesMonthlyPayment: inDollars(source.monthlyLiabilityAmountCents),
    totalVerifiedAssets: verified,
    totalRequiredFunds: required,
    totalVerifiedReserves: Math.max(0, Math.round((verified - required) * 100) / 100),
  };
  return { submission, qualification, connection };
}
