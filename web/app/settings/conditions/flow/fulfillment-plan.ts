import type {
  ConditionFulfillment,
  ConditionPlanNode,
  ConditionTemplateStep,
  FlatConditionFulfillment,
} from "@velto/conditions/model";
import type { ManualReview } from "@velto/conditions/review-policy";
import {
  getSupportingDocumentDefaultOptionValues,
  isSupportingDocumentCode,
} from "@velto/documents/supporting-documents/model";

/**
 * Builds the tree of steps from a template's stored rows. Throws an error with the step's key when the rows don't form
 * a tree.
 */
export function toFulfillmentPlan(
  fulfillment: FlatConditionFulfillment,
  steps: readonly ConditionTemplateStep[],
): ConditionFulfillment {
  const rows = new StepRows(steps);
  return {
    selection: fulfillment.selection,
    routes: fulfillment.routes.map(({ key, title, description, rootStepKey, manualReviewStepKey }) => ({
      key,
      title,
      ...(description !== undefined && { description }),
      plan: rows.planNode(rootStepKey),
      ...(manualReviewStepKey !== undefined && { manualReview: rows.review(manualReviewStepKey) }),
    })),
  };
}

class StepRows {
  readonly #steps = new Map<string, ConditionTemplateStep>();
  readonly #children = new Map<string, ConditionTemplateStep[]>();

  constructor(steps: readonly ConditionTemplateStep[]) {
    for (const step of steps.toSorted((a, b) => a.position - b.position)) {
      if (this.#steps.has(step.key)) throw new Error(`Duplicate condition template step: ${step.key}`);
      this.#steps.set(step.key, step);
      if (step.parentKey === undefined) continue;
      const siblings = this.#children.get(step.parentKey) ?? [];
      this.#children.set(step.parentKey, [...siblings, step]);
    }
  }

  planNode(key: string, ancestors: readonly string[] = []): ConditionPlanNode {
    if (ancestors.includes(key)) throw new Error(`Condition template step contains itself: ${key}`);
    const step = this.#step(key);
    const { title, description, data } = step;
    const texts = { key, ...(title !== undefined && { title }), ...(description !== undefined && { description }) };
    const children = () =>
      (this.#children.get(key) ?? []).map((child) => this.planNode(child.key, [...ancestors, key]));
    switch (data.type) {
      case "all":
      case "sequence":
        return { ...texts, type: data.type, children: children() };
      case "any":
        return { ...texts, type: data.type, selection: data.selection, children: children() };
      case "document": {
        const { code, type } = data.documentTemplate;
        const defaults =
          type === "prebuilt" && isSupportingDocumentCode(code) ? getSupportingDocumentDefaultOptionValues(code) : {};
        return { ...texts, ...data, title: getTitle(step), optionValues: data.optionValues ?? defaults };
      }
      case "verification":
      case "confirmation":
        return { ...texts, ...data, title: getTitle(step) };
      case "manual_review":
        throw new Error(`Manual review step cannot be used as a plan node: ${key}`);
      default:
        throw new Error(`Unsupported condition template step: ${key}`);
    }
  }

  review(key: string): ManualReview {
    const step = this.#step(key);
    const { description, data } = step;
    if (data.type !== "manual_review") throw new Error(`Expected manual review step: ${key}`);
    const { type, trigger, approvalPolicy } = data;
    return {
      key,
      type,
      title: getTitle(step),
      ...(description !== undefined && { description }),
      trigger,
      approvalPolicy,
    };
  }

  #step(key: string): ConditionTemplateStep {
    const step = this.#steps.get(key);
    if (!step) throw new Error(`Missing condition template step: ${key}`);
    return step;
  }
}

function getTitle({ key, title }: ConditionTemplateStep): string {
  if (!title) throw new Error(`Missing title for condition template step: ${key}`);
  return title;
}
