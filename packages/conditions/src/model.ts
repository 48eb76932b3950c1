import type { DocumentAcquisition, DocumentOptionValues } from "@velto/documents/supporting-documents/types";
import type { ApprovalPolicy, ManualReview, ReviewTrigger } from "./review-policy";

export type ConditionCategory = "credit" | "income" | "assets" | "property" | "other";

/** Stages of loan progress that an open condition holds back; an absent choice means `processing`. */
export const GATE_POLICY_LABELS = {
  processing: "Processing",
  submittal: "Submittal",
  final_approval: "Final Approval",
  none: "No gate",
} as const;
export type GatePolicy = keyof typeof GATE_POLICY_LABELS;

export type FallbackReason = "unavailable" | "failed";

export type FulfillmentSelection =
  /** The alternatives are pursued side by side. */
  | { type: "parallel" }
  /** The next alternative starts when the current one ends for one of the reasons. */
  | { type: "ordered_fallback"; advanceOn: FallbackReason[] };

/** A definition that a step was built from, in the version it had then. */
export interface TemplateReference {
  code: string;
  type: "prebuilt";
  version: number;
}

interface PlanNode {
  key: string;
  title?: string;
  description?: string;
}

export interface DocumentNode extends PlanNode {
  type: "document";
  acquisition: DocumentAcquisition;
  documentTemplate: TemplateReference;
  optionValues?: DocumentOptionValues;
}

export interface VerificationNode extends PlanNode {
  type: "verification";
  start: "on_activation" | "manual";
  verificationTemplate: TemplateReference;
}

export interface ConfirmationNode extends PlanNode {
  type: "confirmation";
  confirmations: unknown[];
}

export interface RequiredGroupNode extends PlanNode {
  /** `all`: in any order; `sequence`: one after another. */
  type: "all" | "sequence";
  children: ConditionPlanNode[];
}

export interface AnyGroupNode extends PlanNode {
  type: "any";
  children: ConditionPlanNode[];
  selection: FulfillmentSelection;
}

export type ConditionGroupNode = RequiredGroupNode | AnyGroupNode;
export type ConditionPlanNode = DocumentNode | VerificationNode | ConfirmationNode | ConditionGroupNode;

export interface FulfillmentRoute {
  key: string;
  title: string;
  description?: string;
  plan: ConditionPlanNode;
  manualReview?: ManualReview;
}

export interface ConditionFulfillment {
  selection: FulfillmentSelection;
  routes: FulfillmentRoute[];
}

/** How a condition can be satisfied, as a tree: the form in which the library is written and flows are drawn. */
export interface ConditionTemplate {
  name: string;
  category: ConditionCategory;
  subjectType: string;
  description: string;
  borrowerFacingDescription?: string;
  version: number;
  fulfillment: ConditionFulfillment;
}

export type ConditionStepData =
  | { type: "all" | "sequence" }
  | { type: "any"; selection: FulfillmentSelection }
  | {
      type: "document";
      acquisition: DocumentAcquisition;
      documentTemplate: TemplateReference;
      optionValues?: DocumentOptionValues;
    }
  | { type: "verification"; start: VerificationNode["start"]; verificationTemplate: TemplateReference }
  | { type: "confirmation"; confirmations: unknown[] }
  | { type: "manual_review"; approvalPolicy: ApprovalPolicy; trigger: ReviewTrigger };

export interface ConditionTemplateStep {
  key: string;
  position: number;
  /** Key of the group around it; absent on the roots of routes and on manual reviews. */
  parentKey?: string;
  title?: string;
  description?: string;
  data: ConditionStepData;
}

export interface FlatFulfillmentRoute {
  key: string;
  title: string;
  description?: string;
  rootStepKey: string;
  manualReviewStepKey?: string;
}

export interface FlatConditionFulfillment {
  selection: FulfillmentSelection;
  routes: FlatFulfillmentRoute[];
}

/** The same template as a list of keyed steps: the form in which it is stored, a row for each step. */
export interface FlatConditionTemplate {
  fulfillment: FlatConditionFulfillment;
  steps: ConditionTemplateStep[];
}
