import { catalogInputKey } from "@velto/loan/scenarios/pricing-answers";
import { scenarioValues } from "@velto/loan/scenarios/values";
import { sameValue } from "@velto/utils/same-value";
import type { Doc } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import type { Change } from "../batch";
import { propertyFacts } from "../loan/properties";
import { rowsOfLoan } from "../rows";

// What a member or file has stated for a loan holds for its terms at that time, and ends with them.

interface Terms {
  scenario: Doc<"loanScenarios">;
  property: Doc<"loanProperties"> | null;
}

const lent = ({ scenario: { baseLoanAmountCents, noteAmountCents, purpose } }: Terms) => [
  baseLoanAmountCents ?? noteAmountCents,
  purpose?.kind,
  purpose?.kind === "refinance" && purpose.cashOut,
];

/** What an insurer's premium depends on, as far as it can change on a loan. */
function insured(terms: Terms): unknown[] {
  const { scenario, property } = terms;
  const { ltvPercent } = scenarioValues({ scenario, property: property ? propertyFacts(property) : undefined, at: 0 });
  const isLenderPaid = scenario.pricingAnswers?.[catalogInputKey("lenderPaidMi")]?.value === true;
  return [...lent(terms), ltvPercent, scenario.program?.family, isLenderPaid];
}

/** The rate that borrowers must qualify with was stated for another one, and no page shows it. */
const qualified = ({ scenario: { rate } }: Terms): unknown[] => [
  rate?.kind,
  rate?.noteRatePercent,
  rate?.firstRateChangeMonths,
];

async function endWithTerms(ctx: MutationCtx, before: Terms, after: Terms): Promise<void> {
  const { _id, mortgageInsuranceMonthlyAmountCents: premium, qualification } = after.scenario;
  const known = before.scenario;
  const endsPremium =
    premium !== undefined &&
    premium === known.mortgageInsuranceMonthlyAmountCents &&
    !sameValue(insured(before), insured(after));
  // Without one, an adjustable loan that qualifies on rent has no ratio at all.
  const endsQualifyingRate =
    qualification?.qualifyingRatePercent !== undefined &&
    qualification.incomeMethod === undefined &&
    qualification.qualifyingRatePercent === known.qualification?.qualifyingRatePercent &&
    !sameValue(qualified(before), qualified(after));
  if (endsPremium) await ctx.db.patch(_id, { mortgageInsuranceMonthlyAmountCents: undefined });
  if (endsQualifyingRate)
    await ctx.db.patch(_id, { qualification: { ...qualification, qualifyingRatePercent: undefined } });
}

export async function endStatedTerms(
  ctx: MutationCtx,
  { oldDoc: before, newDoc: after }: Change<"loanScenarios">,
): Promise<void> {
  if (!before || !after) return;
  const loan = await ctx.db.get(after.loanId);
  const property = loan?.subjectPropertyId ? await ctx.db.get(loan.subjectPropertyId) : null;
  await endWithTerms(ctx, { scenario: before, property }, { scenario: after, property });
}

/** The same, when the home that secures the loan changes. */
export async function endStatedTermsOfHome(
  ctx: MutationCtx,
  { oldDoc: before, newDoc: after }: Change<"loanProperties">,
): Promise<void> {
  if (!before || !after) return;
  const fields = ["estimatedValue", "purchasePrice", "state", "propertyType", "classification"] as const;
  if (fields.every((field) => sameValue(before[field], after[field]))) return;
  const loan = await ctx.db.get(after.loanId);
  if (loan?.subjectPropertyId !== after._id) return;
  const scenarios = await rowsOfLoan(ctx, "loanScenarios", after.loanId);
  for (const scenario of scenarios)
    await endWithTerms(ctx, { scenario, property: before }, { scenario, property: after });
}
