import type { LoanPipelineStatus, LoanSalesMilestone, LoanStage, LoanState } from "./loan-lifecycle";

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

/** What lists sort and group by, which follows from where a loan stands. */
export const derivedStanding = (loan: LoanStanding) => ({
  pipelineStatus: haltedStatus(loan) ?? loan.submissionStatus ?? loan.stage,
  qualifiedPriority: loan.salesMilestone && QUALIFIED_PRIORITIES[loan.salesMilestone],
  contactSortAt: loan.lastContactedAt ?? loan.updatedAt,
});

function haltedStatus({ stage, state }: LoanStanding): LoanPipelineStatus | undefined {
  if (state !== "paused") return undefined;
  return stage === "underwriting" ? "suspended" : "onHold";
}
