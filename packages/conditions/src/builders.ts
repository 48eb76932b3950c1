import {
  getSupportingDocumentAcquisition,
  getSupportingDocumentDefaultOptionValues,
  SUPPORTING_DOCUMENT,
  type SupportingDocumentCode,
} from "@velto/documents/supporting-documents/model";
import type { DocumentOptionValues } from "@velto/documents/supporting-documents/types";
import type {
  AnyGroupNode,
  ConditionFulfillment,
  ConditionPlanNode,
  DocumentNode,
  FallbackReason,
  FulfillmentRoute,
  FulfillmentSelection,
  RequiredGroupNode,
  VerificationNode,
} from "./model";
import type { ManualReview } from "./review-policy";
import { verificationConditions, type VerificationConditionCode } from "./verification-conditions";

// Templates are written with these. Keys are provisional until `route` places the tree.

interface Texts {
  title?: string;
  description?: string;
}

const given = ({ title, description }: Texts): Texts => ({
  ...(title !== undefined && { title }),
  ...(description !== undefined && { description }),
});

export function document(
  code: SupportingDocumentCode,
  options: Texts & { options?: DocumentOptionValues } = {},
): DocumentNode {
  const kind = SUPPORTING_DOCUMENT[code];
  return {
    type: "document",
    key: code,
    title: options.title ?? kind.shortTitle,
    description: options.description ?? kind.description,
    acquisition: getSupportingDocumentAcquisition(code),
    documentTemplate: { code, type: "prebuilt", version: kind.version },
    optionValues: { ...getSupportingDocumentDefaultOptionValues(code), ...options.options },
  };
}

export function verification(
  code: VerificationConditionCode,
  options: Texts & { start?: VerificationNode["start"] } = {},
): VerificationNode {
  const { name, description, execution, version } = verificationConditions[code];
  return {
    type: "verification",
    key: code,
    title: options.title ?? name,
    description: options.description ?? description,
    start: options.start ?? (execution.mode === "automatic" ? "on_activation" : "manual"),
    verificationTemplate: { code, type: "prebuilt", version },
  };
}

export const allOf = (children: ConditionPlanNode[], texts: Texts = {}): RequiredGroupNode => ({
  type: "all",
  key: "all",
  ...given(texts),
  children,
});

export const anyOf = (
  children: ConditionPlanNode[],
  { selection = { type: "parallel" }, ...texts }: Texts & { selection?: FulfillmentSelection } = {},
): AnyGroupNode => ({ type: "any", key: "any", ...given(texts), children, selection });

/** "Borrower Letter" gives borrower_letter. */
export const keyFromTitle = (title: string): string =>
  title
    .toLowerCase()
    .replaceAll(/[^a-z0-9]+/g, "_")
    .replace(/^_/, "")
    .replace(/_$/, "");

/** Keys tell the place in the tree, so that one kind of document can stand in it several times. */
function withGeneratedKeys(node: ConditionPlanNode, key: string): ConditionPlanNode {
  if (!("children" in node)) return { ...node, key };
  return {
    ...node,
    key,
    children: node.children.map((child, index) => withGeneratedKeys(child, `${key}_${index + 1}`)),
  };
}

export function route(
  title: string,
  plan: ConditionPlanNode,
  { description, manualReview }: { description?: string; manualReview?: ManualReview } = {},
): FulfillmentRoute {
  const key = keyFromTitle(title);
  return {
    key,
    title,
    ...given({ description }),
    plan: withGeneratedKeys(plan, key),
    ...(manualReview && { manualReview: { ...manualReview, key: `${key}_manual_review` } }),
  };
}

export const orderedFallbackSelection = ({
  advanceOn = ["unavailable", "failed"],
}: { advanceOn?: FallbackReason[] } = {}): FulfillmentSelection => ({ type: "ordered_fallback", advanceOn });

export const orderedFallback = ({
  routes,
  advanceOn,
}: {
  routes: FulfillmentRoute[];
  advanceOn?: FallbackReason[];
}): ConditionFulfillment => ({ routes, selection: orderedFallbackSelection({ advanceOn }) });
