import { missingFacts } from "@velto/mismo/missing-facts";
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { underwritingConnection } from "../connections/underwritingLogins";
import type { MemberQueryCtx } from "../functions";
import { loanFileOf } from "../loan/loanFile";
import { activeScenarioOf } from "../loan/scenarioAccess";
import { currentReports } from "../pricing/creditScores";
import {
  borrowersOf,
  type CreditOptions,
  creditOptions,
  creditRequestsOf,
  isOpenOrder,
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

/** All that the agencies would refuse the loan without, in one message. */
export async function whatIsMissing(
  ctx: QueryCtx,
  loan: Doc<"newLoans">,
  scenario: Doc<"loanScenarios"> | null,
): Promise<string | undefined> {
  const missing = missingFacts(scenario ? await loanFileOf(ctx, loan, scenario) : {});
  if (missing.length === 0) return undefined;
  const lines = missing.map(({ place, facts }) => `${place}: ${facts.join(", ")}.`);
  return ["Add before running findings:", ...lines].join("\n");
}

/** What the caller can submit for the loan's active scenario now, for any choice of agencies. */
export async function runOptionsFor(ctx: MemberQueryCtx, loan: Doc<"newLoans">) {
  const [scenario, borrowers, requests, findings, credit, connections] = await Promise.all([
    activeScenarioOf(ctx, loan),
    borrowersOf(ctx, loan._id),
    creditRequestsOf(ctx, loan._id),
    findingsOf(ctx, loan._id),
    creditOptions(ctx, loan),
    Promise.all(PROVIDERS.map((kind) => underwritingConnection(ctx, loan.orgId, kind))),
  ]);
  const ids = borrowers.map(({ _id }) => _id);
  const reports = currentReports(requests, ids, Date.now());
  const withoutReport = borrowers.filter((_, index) => !reports[index]);
  // Known beforehand: the credit report would be ordered first, and the file refused then.
  const missing = await whatIsMissing(ctx, loan, scenario);
  const shared = {
    scenarioId: scenario?._id,
    loanId: loan._id,
    availableProviders: PROVIDERS.filter((_, index) => connections[index]),
    hasRequiredLoanTerms: !missing,
    unavailableReason:
      missing ??
      (withoutReport.length > MOST_BORROWERS
        ? "Pull credit for the loan's borrowers before running findings."
        : undefined),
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

/** An order that is on its way is told apart from an agency that can't be used. */
function creditIntegration(credit: CreditOptions): RunOptions["creditIntegration"] {
  const choice = orderedProvider({ ...credit, pending: false }, { isReissue: true, acknowledges: false });
  return "refusal" in choice ? { ready: false, unavailableReason: choice.refusal } : { ready: true };
}
