export type ReviewTrigger = { type: "always" } | { type: "below_confidence"; minimumConfidence: number };

/** One approval by a holder of any of the roles suffices. */
export interface ApprovalPolicy {
  mode: "any";
  roles: string[];
}

export interface ManualReview {
  type: "manual_review";
  key: string;
  title: string;
  description?: string;
  trigger: ReviewTrigger;
  approvalPolicy: ApprovalPolicy;
}

/** The roles that a review can be given to, in the order in which they are offered. */
export const REVIEWER_ROLE_LABELS = {
  loan_officer: "Loan Officer",
  processor: "Processor",
  underwriter: "Underwriter",
} as const;

export const anyApproval = ({ roles }: { roles: string[] }): ApprovalPolicy => ({ mode: "any", roles });

/** A review of every fulfillment. The route that ends in it gives it its final key. */
export const manualReviewAlways = ({
  approvalPolicy,
  title = "Manual Review",
  description,
}: {
  approvalPolicy: ApprovalPolicy;
  title?: string;
  description?: string;
}): ManualReview => ({
  type: "manual_review",
  key: "manual_review",
  title,
  ...(description !== undefined && { description }),
  trigger: { type: "always" },
  approvalPolicy,
});
