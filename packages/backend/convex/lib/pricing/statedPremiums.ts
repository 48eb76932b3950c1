import { catalogInputKey } from "@velto/loan/scenarios/pricing-answers";
import { scenarioValues } from "@velto/loan/scenarios/values";
import type { Doc } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { propertyFacts } from "../loan/properties";

type Scenario = Doc<"loanScenarios">;
type Property = Doc<"loanProperties">;

/** What an insurer's premium depends on, as far as it can change on a loan. */
function insuredTerms(scenario: Scenario, property: Property | null): string {
  const { baseLoanAmountCents, noteAmountCents, purpose, program, pricingAnswers } = scenario;
  const { ltvPercent } = scenarioValues({ scenario, property: property ? propertyFacts(property) : undefined, at: 0 });
  const isLenderPaid = pricingAnswers?.[catalogInputKey("lenderPaidMi")]?.value === true;
  return JSON.stringify([
    baseLoanAmountCents ?? noteAmountCents,
    ltvPercent,
    purpose?.kind,
    purpose?.kind === "refinance" && purpose.cashOut,
    program?.family,
    isLenderPaid,
  ]);
}

/** A stated premium holds for the terms that it was stated for. Whoever changes them leaves the next one to the estimate. */
export async function followTerms(ctx: MutationCtx, before: Scenario, after: Scenario): Promise<void> {
  const { mortgageInsuranceMonthlyAmountCents: premium } = after;
  if (premium === undefined || premium !== before.mortgageInsuranceMonthlyAmountCents) return;
  const loan = await ctx.db.get(after.loanId);
  const property = loan?.subjectPropertyId ? await ctx.db.get(loan.subjectPropertyId) : null;
  if (insuredTerms(before, property) !== insuredTerms(after, property))
    await ctx.db.patch(after._id, { mortgageInsuranceMonthlyAmountCents: undefined });
}

/** The same, when the value of the home that secures the loan changes. */
export async function followValue(ctx: MutationCtx, before: Property, after: Property): Promise<void> {
  if (before.estimatedValue === after.estimatedValue && before.purchasePrice === after.purchasePrice) return;
  const loan = await ctx.db.get(after.loanId);
  if (loan?.subjectPropertyId !== after._id) return;
  const scenarios = await ctx.db
    .query("loanScenarios")
    .withIndex("by_loanId", (q) => q.eq("loanId", after.loanId))
    .collect();
  for (const scenario of scenarios)
    if (
      scenario.mortgageInsuranceMonthlyAmountCents !== undefined &&
      insuredTerms(scenario, before) !== insuredTerms(scenario, after)
    )
      await ctx.db.patch(scenario._id, { mortgageInsuranceMonthlyAmountCents: undefined });
}
