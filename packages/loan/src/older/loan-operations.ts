import { literals } from "convex-helpers/validators";

export const LOAN_OPERATION_DOMAINS = [
  "application_activation",
  "document_processing",
  "condition_fulfillment",
  "loan_assignment",
  "pricing_approval",
  "disclosure_delivery",
] as const;

export const LOAN_OPERATION_ACTIONS = [
  // Application activation
  "activation_started",
  "activation_completed",
  "activation_failed",
  // Document processing
  "upload_received",
  "upload_failed",
  "document_processing_completed",
  "document_processing_failed",
  "processing_retried",
  "document_reprocessed",
  "document_relevance_changed",
  "document_attached",
  "document_entity_linked",
  // Condition fulfilment
  "condition_review_decided",
  "condition_override_changed",
  // Loan assignment
  "loan_role_assigned",
  "loan_role_unassigned",
  // Pricing approval
  "pricing_approval_requested",
  "pricing_approval_decided",
  // Disclosure delivery
  "loan_estimate_generated",
  "loan_estimate_failed",
  "disclosure_delivery_updated",
  "disclosure_delivery_failed",
] as const;

export const LOAN_OPERATION_OUTCOMES = ["info", "success", "warning", "failure"] as const;

export const LOAN_OPERATION_RESOURCE_TYPES = [
  "application_activation_run",
  "upload_package",
  "document_processing_run",
  "logical_document",
  "condition",
  "condition_review_decision",
  "loan_role_assignment",
  "pricing_approval_request",
  "pricing_approval_decision",
  "loan_estimate",
  "disclosure_delivery_attempt",
] as const;

interface FailureDescriptor {
  readonly retryable: boolean;
  readonly severity: "error" | "warning";
  readonly title: string;
}

/** Adding an entry adds its code to everything that records or announces failures. */
export const LOAN_OPERATION_FAILURE_DESCRIPTORS = {
  ACTIVATION_WORKFLOW_CANCELED: {
    retryable: true,
    severity: "error",
    title: "Application activation was canceled",
  },
  ACTIVATION_WORKFLOW_FAILED: { retryable: true, severity: "error", title: "Application activation failed" },
  DISCLOSURE_DELIVERY_FAILED: { retryable: true, severity: "error", title: "Disclosure delivery failed" },
  DISCLOSURE_RECIPIENT_MISSING: {
    retryable: false,
    severity: "warning",
    title: "Disclosure recipient details are incomplete",
  },
  DOCUMENT_PROVIDER_ATTEMPTS_EXHAUSTED: { retryable: true, severity: "error", title: "Document processing failed" },
  DOCUMENT_PROVIDER_START_UNCONFIRMED: {
    retryable: true,
    severity: "error",
    title: "Document provider start could not be confirmed",
  },
  LOAN_ESTIMATE_GENERATION_FAILED: { retryable: true, severity: "error", title: "Loan Estimate generation failed" },
  UPLOAD_HASH_FAILED: { retryable: true, severity: "error", title: "Uploaded package could not be read" },
} as const satisfies Record<string, FailureDescriptor>;

type LoanOperationFailureCode = keyof typeof LOAN_OPERATION_FAILURE_DESCRIPTORS;

export const vLoanOperationDomain = literals(...LOAN_OPERATION_DOMAINS);
export const vLoanOperationAction = literals(...LOAN_OPERATION_ACTIONS);
export const vLoanOperationOutcome = literals(...LOAN_OPERATION_OUTCOMES);
export const vLoanOperationFailureCode = literals(
  ...(Object.keys(LOAN_OPERATION_FAILURE_DESCRIPTORS) as LoanOperationFailureCode[]),
);
