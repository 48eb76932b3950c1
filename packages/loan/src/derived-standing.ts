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

/** What lists sort and group by, which follows from where a loan stands. */
export function derivedStanding(loan: LoanStanding) {
  // Whoever has applied for the loan has committed.
  const salesMilestone = loan.stage === "lead" ? loan.salesMilestone : "committed";
  return {
    salesMilestone,
    pipelineStatus: haltedStatus(loan) ?? loan.submissionStatus ?? loan.stage,
    qualifiedPriority: salesMilestone && QUALIFIED_PRIORITIES[salesMilestone],
    contactSortAt: loan.lastContactedAt ?? loan.updatedAt,
  };
}

function haltedStatus({ stage, state }: LoanStanding): LoanPipelineStatus | undefined {
  if (state !== "paused") return undefined;
  return stage === "underwriting" ? "suspended" : "onHold";
}
