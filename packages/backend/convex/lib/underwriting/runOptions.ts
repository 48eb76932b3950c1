import { propertyToMismo } from "@velto/loan/property/property-classification";
import { missingFacts } from "@velto/mismo/missing-facts";
import type { LoanFile } from "@velto/mismo/write-loan";
import { attempt } from "@velto/pricing/pricing-facts";
import { titleWords } from "@velto/utils/title";
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { underwritingConnection } from "../connections/underwritingLogins";
import type { MemberQueryCtx } from "../functions";
import { loanFileOf } from "../loan/loanFile";
import { liabilitiesIn, type LiabilityInScenario } from "../loan/liabilities";
import { propertyFacts } from "../loan/properties";
import { activeScenarioOf } from "../loan/scenarioAccess";
import { currentReports } from "../pricing/creditScores";
import {
  borrowersOf,
  canBeReported,
  type CreditOptions,
  creditOptions,
  creditRequestsOf,
  isOpenOrder,
  MISSING_FACTS,
  MOST_BORROWERS,
  orderedProvider,
} from "./creditOrders";

type Finding = Doc<"ausFindings">;
export type UnderwritingProvider = Finding["provider"];

export const PROVIDERS = ["fannie-mae", "freddie-mac"] as const satisfies readonly UnderwritingProvider[];

export interface RunOptions {
  scenarioId?: Id<"loanScenarios">;
  loanId: Id<"newLoans">;
  availableProviders: UnderwritingProvider[];
  hasRequiredLoanTerms: boolean;
  unavailableReason?: string;
  creditIntegration: { ready: boolean; unavailableReason?: string };
  requiresNewCredit: boolean;
  pendingCreditOrder: boolean;
  unresolvedRunId?: Id<"ausFindings">;
  canAcknowledgeUnknown: boolean;
  canRecover: boolean;
}

export const findingsOf = (ctx: QueryCtx, loanId: Id<"newLoans">): Promise<Finding[]> =>
  ctx.db
    .query("ausFindings")
    .withIndex("by_loanId", (q) => q.eq("loanId", loanId))
    .order("desc")
    .collect();

export const isOpenRun = ({ status, acknowledged }: Finding) => status === "pending" && !acknowledged;

const hasTerms = (scenario: Doc<"loanScenarios">, property: Doc<"loanProperties"> | null) =>
  Boolean(
    scenario.purpose &&
    (scenario.proposedPropertyUsageType ?? property?.usageType) &&
    (scenario.baseLoanAmountCents ?? scenario.noteAmountCents) &&
    (property?.estimatedValue ?? property?.purchasePrice ?? scenario.purchasePriceAmountCents) &&
    scenario.rate?.noteRatePercent !== undefined &&
    (scenario.maturityTermMonths ?? scenario.amortizationTermMonths),
  );

/** Agencies ask for the number of units, which follows from the type of most homes. */
function missingOf(property: Doc<"loanProperties">): string | undefined {
  const { classification } = propertyFacts(property);
  if (!classification) return "property's type";
  const units = attempt(() => propertyToMismo(classification).FinancedUnitCount);
  return "result" in units && units.result === undefined ? "property's number of units" : undefined;
}

/** What the caller can submit for the loan's active scenario now, for any choice of agencies. */
export async function runOptionsFor(ctx: MemberQueryCtx, loan: Doc<"newLoans">) {
  const [scenario, property, borrowers, requests, findings, credit, connections] = await Promise.all([
    activeScenarioOf(ctx, loan),
    loan.subjectPropertyId ? ctx.db.get(loan.subjectPropertyId) : null,
    borrowersOf(ctx, loan._id),
    creditRequestsOf(ctx, loan._id),
    findingsOf(ctx, loan._id),
    creditOptions(ctx, loan),
    Promise.all(PROVIDERS.map((kind) => underwritingConnection(ctx, loan.orgId, kind))),
  ]);
  const ids = borrowers.map(({ _id }) => _id);
  const reports = currentReports(requests, ids, Date.now());
  const withoutReport = borrowers.filter((_, index) => !reports[index]);
  const hasRequiredLoanTerms = scenario !== null && hasTerms(scenario, property);
  // Known beforehand: the credit report would be ordered first, and the file refused then.
  const file = hasRequiredLoanTerms ? await loanFileOf(ctx, loan, scenario) : {};
  const homeless = (await liabilitiesIn(ctx, loan, scenario)).find(({ isHomeAssumed }) => isHomeAssumed);
  const shared = {
    scenarioId: scenario?._id,
    loanId: loan._id,
    availableProviders: PROVIDERS.filter((_, index) => connections[index]),
    hasRequiredLoanTerms,
    unavailableReason: whyNot({ hasRequiredLoanTerms, property, borrowers, withoutReport, file, homeless }),
    creditIntegration: creditIntegration(credit),
    requiresNewCredit: withoutReport.length > 0,
  };
  const optionsFor = (providers: readonly UnderwritingProvider[]): RunOptions => {
    const open = findings.filter((finding) => isOpenRun(finding) && providers.includes(finding.provider));
    const isUncertain = open.length > 0 && open.every(({ outcome }) => outcome === "uncertain");
    // The order of an unresolved run is settled together with it.
    const own = new Set(open.map(({ creditRequestId }) => creditRequestId));
    return {
      ...shared,
      pendingCreditOrder: requests.some((request) => isOpenOrder(request) && !own.has(request._id)),
      unresolvedRunId: open[0]?._id,
      canAcknowledgeUnknown: isUncertain,
      canRecover: isUncertain,
    };
  };
  return { optionsFor, withoutReport };
}

function whyNot(facts: {
  hasRequiredLoanTerms: boolean;
  property: Doc<"loanProperties"> | null;
  borrowers: readonly Doc<"loanPeople">[];
  withoutReport: readonly Doc<"loanPeople">[];
  file: LoanFile;
  /** A mortgage of which nobody has said on what it rests. */
  homeless: LiabilityInScenario | undefined;
}): string | undefined {
  if (!facts.hasRequiredLoanTerms)
    return "Complete the loan's purpose, occupancy, amount, property value, rate & term before running findings.";
  const missing = facts.property && missingOf(facts.property);
  if (missing) return `Choose the ${missing} under Real Estate before running findings.`;
  if (facts.homeless)
    return `Choose the property of ${titleWords(facts.homeless.holderName) || "each mortgage"} under Liabilities before running findings.`;
  if (facts.borrowers.length === 0) return "Add a borrower before running findings.";
  if (!facts.borrowers.every(canBeReported)) return MISSING_FACTS;
  const [incomplete] = missingFacts(facts.file);
  if (incomplete) return `Add the ${incomplete.facts.join(", ")} of ${incomplete.name} before running findings.`;
  return facts.withoutReport.length > MOST_BORROWERS
    ? "Pull credit for the loan's borrowers before running findings."
    : undefined;
}

/** An order that is on its way is told apart from an agency that can't be used. */
function creditIntegration(credit: CreditOptions): RunOptions["creditIntegration"] {
  const choice = orderedProvider({ ...credit, pending: false }, { isReissue: true, acknowledges: false });
  return "refusal" in choice ? { ready: false, unavailableReason: choice.refusal } : { ready: true };
}
