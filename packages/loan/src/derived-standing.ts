import {
  LOAN_SALES_MILESTONES,
  type LoanPipelineStatus,
  type LoanSalesMilestone,
  type LoanStage,
  type LoanState,
} from "./loan-lifecycle";

const QUALIFIED_PRIORITIES: Partial<Record<LoanSalesMilestone, 1 | 2 | 3>> = {
  qualified: 1,
  presented: 2,
  committed: 3,
};

interface LoanStanding {
  stage: LoanStage;
  state: LoanState;
  salesMilestone?: LoanSalesMilestone | undefined;
  /** What the underwriter last said of a submission. */
  submissionStatus?: LoanPipelineStatus | undefined;
  lastContactedAt?: number | undefined;
  updatedAt: number;
}

/** A sale goes forward only. */
export const furthestMilestone = (
  known: LoanSalesMilestone | undefined,
  reached: LoanSalesMilestone | undefined,
): LoanSalesMilestone | undefined =>
  LOAN_SALES_MILESTONES.findLast((milestone) => milestone === known || milestone === reached);

/**
 * The "Sales Stage" of lists: a borrower who has applied has committed. The stored milestone stays, in case the loan
 * becomes a lead again.
 */
export const salesStage = ({
  stage,
  salesMilestone,
}: Pick<LoanStanding, "stage" | "salesMilestone">): LoanSalesMilestone | undefined =>
  stage === "lead" ? salesMilestone : "committed";

/** What lists sort and group by, which follows from where a loan stands. */
export function derivedStanding(loan: LoanStanding) {
  const reached = salesStage(loan);
  // Loans in process have lists of their own.
  const isOpportunity = loan.stage === "lead" || loan.stage === "application";
  return {
    pipelineStatus: haltedStatus(loan) ?? loan.submissionStatus ?? loan.stage,
    qualifiedPriority: isOpportunity && reached ? QUALIFIED_PRIORITIES[reached] : undefined,
    contactSortAt: loan.lastContactedAt ?? loan.updatedAt,
  };
}

function haltedStatus({ stage, state }: LoanStanding): LoanPipelineStatus | undefined {
  if (state !== "paused") return undefined;
  return stage === "underwriting" ? "suspended" : "onHold";
}
