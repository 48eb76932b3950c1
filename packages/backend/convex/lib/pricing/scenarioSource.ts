import { isStudentLoan, JUNIOR_LIENS, MORTGAGES } from "@velto/loan/debts/debt-kinds";
import { monthlySums } from "@velto/loan/houses/monthly-sums";
import { withEstimatedTerms } from "@velto/loan/scenarios/estimated-terms";
import type { ScenarioSource } from "@velto/loan/scenarios/types";
import { type LoanType, scenarioLoanType } from "@velto/pricing/loan-type";
import { typedAssertions } from "@velto/pricing/utils/catalog";
import { dollarsToCents } from "@velto/utils/money";
import type { Doc } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { type LiabilityInScenario, liabilitiesIn } from "../loan/liabilities";
import { peopleOf } from "../loan/loanPeople";
import { propertyFacts } from "../loan/properties";
import { currentHomesOf } from "../loan/residences";
import { creditModelFact, type CreditScoreModel, latestReportsOf, onlyCurrent, pricingScore } from "./creditScores";
import { continuingRentCents } from "./rents";
import { recordedFacts } from "./recordedFacts";
import { rowsOfLoan, without } from "../rows";

type Scenario = Doc<"loanScenarios">;
type Product = Doc<"internalProducts">;

/** All figures of a scenario come from here: summary, lists, fees, alerts and prices. */
export interface SourceOfScenario extends PaymentSource {
  liabilities: LiabilityInScenario[];
  borrowerCount: number;
}

interface PaymentSource extends ScenarioSource {
  /** With estimates of what no member or file has stated. */
  scenario: Scenario;
  /** As it is stored. Prices begin here: with another product or score the estimates differ. */
  stated: Scenario;
  product: Product | null;
  loanType: LoanType;
  creditModel: CreditScoreModel | null;
  /** Every borrower has a credit report, which names all mortgages. */
  areDebtsReported: boolean;
  incomes: Doc<"loanIncomes">[];
}

/** What the monthly payment rests on. Jobs and debts don't change it, so lists needn't read them. */
export async function paymentSource(
  ctx: QueryCtx,
  loan: Doc<"newLoans">,
  scenario: Scenario,
  property: Doc<"loanProperties"> | null,
): Promise<PaymentSource> {
  const at = Date.now();
  const [product, reports, incomes] = await Promise.all([
    scenario.internalProductId ? ctx.db.get(scenario.internalProductId) : null,
    latestReportsOf(ctx, loan._id),
    rowsOfLoan(ctx, "loanIncomes", loan._id),
  ]);
  const loanType = scenarioLoanType(scenario, product ? typedAssertions(product) : undefined);
  const { pricing } = scenario;
  const source = {
    ...creditOf(scenario, reports),
    areDebtsReported: reports.length > 0 && !onlyCurrent(reports, at).includes(null),
    isExemptFromFundingFee: incomes.some(
      ({ incomeType, monthlyAmountCents }) =>
        incomeType.value === "VABenefitsNonEducational" && monthlyAmountCents !== 0,
    ),
    incomes,
    property: property ? propertyFacts(property) : undefined,
    pricing: { answers: scenario.pricingAnswers },
    // Given even without other liens: the greatest of the three ratios exists only when all do.
    subordinateBalanceAmountCents: 0,
    subordinateLimitAmountCents: 0,
    anticipatedClosingDate: loan.anticipatedClosingDate,
    loanHousingCosts: loan.housingCosts,
    at,
    product,
    loanType,
    // Pages get it as it stands here. What the company earns by an offer is for its administrators.
    scenario: pricing ? { ...scenario, pricing: without(pricing, "offer", "offeredFor", "arePointsTyped") } : scenario,
    stated: scenario,
  };
  return withEstimatedTerms(source, { isNonQm: loanType.provider === "nonQm" });
}

function creditOf({ qualification = {} }: Scenario, reports: Awaited<ReturnType<typeof latestReportsOf>>) {
  const chosen = qualification.creditModelSelection?.model ?? "classicFico";
  const byHand = qualification.creditScore && { model: chosen, score: qualification.creditScore.value };
  const known = byHand ?? pricingScore(reports, chosen);
  if (known === undefined) return { creditModel: null };
  const { model, score } = known;
  return { qualifyingCreditScore: score, creditScoreModel: creditModelFact(model), creditModel: model };
}

/** What every figure of a scenario is worked out from. */
export async function scenarioSource(
  ctx: QueryCtx,
  loan: Doc<"newLoans">,
  scenario: Scenario,
): Promise<SourceOfScenario> {
  const property = loan.subjectPropertyId ? await ctx.db.get(loan.subjectPropertyId) : null;
  const [source, people, employments, properties, debts, residences] = await Promise.all([
    paymentSource(ctx, loan, scenario, property),
    peopleOf(ctx, loan._id),
    rowsOfLoan(ctx, "loanEmployments", loan._id),
    rowsOfLoan(ctx, "loanProperties", loan._id),
    liabilitiesIn(ctx, loan, scenario),
    currentHomesOf(ctx, loan._id),
  ]);
  const liabilities = debts.filter(({ reportedBy }) => reportedBy === undefined);
  const borrowers = people.filter((person) => person.borrower);
  const declarations = await Promise.all(
    borrowers.map((person) =>
      ctx.db
        .query("loanPersonDeclarations")
        .withIndex("by_personId", (q) => q.eq("personId", person._id))
        .unique(),
    ),
  );
  const staying = declarations.flatMap((given) => (given?.intentToOccupyType === "No" ? given.personId : []));
  const { at, incomes } = source;
  return {
    ...source,
    ...liensOf(loan, scenario, liabilities),
    sourceFacts: recordedFacts({
      purpose: scenario.purpose,
      state: property?.state,
      borrowers,
      declarations,
      employments,
      propertyCount: properties.length,
      at,
    }),
    ...monthlySums({
      scenario,
      incomes: currentIncomes(incomes, employments),
      debts: liabilities,
      houses: properties.map((house) => ({ ...house, costs: propertyFacts(house).costs })),
      subjectPropertyId: loan.subjectPropertyId,
      ownRentCents: continuingRentCents({
        usage: scenario.proposedPropertyUsageType,
        residences,
        staying: new Set(staying),
      }),
    }),
    deferredStudentDebtCents: sum(
      liabilities.filter((debt) => debt.isPaymentAssumed && !debt.isExcluded && isStudentLoan(debt)),
      ({ balance }) => dollarsToCents(balance),
    ),
    liabilities,
    borrowerCount: borrowers.length,
  };
}

const sum = <Row>(rows: readonly Row[], amount: (row: Row) => number | undefined) =>
  rows.reduce((total, row) => total + (amount(row) ?? 0), 0);

/** Income of earlier jobs has ended. */
function currentIncomes(
  incomes: readonly Doc<"loanIncomes">[],
  employments: readonly Doc<"loanEmployments">[],
): Doc<"loanIncomes">[] {
  const current = new Set(
    employments.filter(({ employmentStatusType }) => employmentStatusType === "Current").map(({ _id }) => _id),
  );
  return incomes.filter(({ source }) => source.kind === "other" || current.has(source.employmentId));
}

/**
 * What else the property secures after closing: a refinance leaves junior liens in place, a second lien leaves the
 * first mortgage. A buyer's debts rest on other homes, but for what is borrowed together with the loan.
 */
function liensOf(
  { subjectPropertyId }: Doc<"newLoans">,
  { purpose, lienPriorityType }: Scenario,
  liabilities: readonly LiabilityInScenario[],
) {
  const types = lienPriorityType === "SecondLien" ? [...MORTGAGES, ...JUNIOR_LIENS] : JUNIOR_LIENS;
  const staying = liabilities.filter(
    ({ type, isBeingPaidOff, homeId }) => types.includes(type) && !isBeingPaidOff && homeId === subjectPropertyId,
  );
  // Help with the down payment often asks for no payments, and is a lien all the same.
  const added = liabilities.filter(({ closesWithLoan, isBeingPaidOff }) => closesWithLoan && !isBeingPaidOff);
  const liens = new Set([...added, ...(purpose?.kind === "refinance" ? staying : [])]);
  if (liens.size === 0) return {};
  return {
    subordinateBalanceAmountCents: sum([...liens], ({ balance }) => dollarsToCents(balance)),
    // Of a credit line all may be drawn. Of other liens the limit is what was lent at first.
    subordinateLimitAmountCents: sum([...liens], ({ type, balance = 0, highLimit = 0 }) =>
      dollarsToCents(type === "HELOC" ? Math.max(balance, highLimit) : balance),
    ),
  };
}
