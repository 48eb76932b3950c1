import type { LoanFile } from "@velto/mismo/write-loan";
import { accepts } from "@velto/utils/check";
import { present } from "@velto/utils/present";
import { type Infer, v } from "convex/values";
import type { Doc } from "../../_generated/dataModel";
import { vHousingCosts } from "../../schema/loans";
import { propertyTables } from "../../schema/property";
import { qualificationFields, scenarioFields } from "../../schema/terms";

// What the standard has no place for, or what a loan file states as a fact though this program only estimates it. It travels
// along in the file, for whoever reads it here again.

const vTerms = v
  .object(scenarioFields)
  .pick(
    "costOverrides",
    "escrowElection",
    "hasUsedVaBenefit",
    "mortgageInsuranceMonthlyAmountCents",
    "noteAmountCents",
    "prepayment",
    "pricingAnswers",
    "replacesVaLoan",
  );
const vCosts = propertyTables.loanProperties.validator.pick(
  "annualPropertyTaxes",
  "annualHoi",
  "annualHoa",
  "otherCosts",
);
const vOwnTerms = v.object({
  /** The terms beside which they were written. */
  mark: v.string(),
  /** In files from before it had its own place. */
  closingDate: v.optional(v.string()),
  housingCosts: v.optional(vHousingCosts),
  property: vCosts,
  scenario: v.object({ ...vTerms.fields, qualification: v.optional(v.object(qualificationFields)) }),
});
export type OwnTerms = Infer<typeof vOwnTerms>;

type Terms = NonNullable<LoanFile["loanSetup"]>;

/** Another system may have changed the loan and left these as they were: then they are older than what it says. */
function markOf({ loanAmount, noteAmount, interestRate, refiOrPurchase, housingExpenses = [] }: Terms): string {
  const costs = housingExpenses.map(({ type, paymentAmount = 0 }) => `${type} ${paymentAmount.toFixed(2)}`);
  return [loanAmount?.toFixed(2), noteAmount?.toFixed(2), interestRate, refiOrPurchase, ...costs].join("; ");
}

const picked = <Row extends object>(row: Row, fields: object) =>
  present(Object.fromEntries(Object.keys(fields).map((name) => [name, row[name as keyof Row]])));

export function writeOwnTerms(
  terms: Terms,
  {
    loan,
    scenario,
    property,
  }: { loan: Doc<"newLoans">; scenario: Doc<"loanScenarios">; property?: Doc<"loanProperties"> },
): string {
  const { qualification } = scenario;
  const own = {
    mark: markOf(terms),
    housingCosts: loan.housingCosts,
    property: property ? picked(property, vCosts.fields) : {},
    scenario: {
      ...picked(scenario, vTerms.fields),
      qualification: qualification && picked(qualification, qualificationFields),
    },
  };
  return JSON.stringify(own);
}

/** Nothing for the files of other systems. */
export function readOwnTerms(terms: Terms): OwnTerms | undefined {
  if (!terms.ownTerms) return undefined;
  let own: unknown;
  try {
    own = JSON.parse(terms.ownTerms);
  } catch {
    return undefined;
  }
  return accepts(vOwnTerms, own) && own.mark === markOf(terms) ? own : undefined;
}

/** The fields with their own values, and without any where there is none: an estimate must not become a fact. */
export const ownScenario = ({ scenario }: OwnTerms) => ({
  ...Object.fromEntries(Object.keys(vTerms.fields).map((name) => [name, undefined])),
  ...scenario,
});

export const ownCosts = ({ property }: OwnTerms) => ({
  ...Object.fromEntries(Object.keys(vCosts.fields).map((name) => [name, undefined])),
  ...property,
});
