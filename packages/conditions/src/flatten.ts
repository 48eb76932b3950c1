/*
 * Turns the nested plan of each route into one list of steps that refer to each other by key.
 * Validation runs first, then `flattenNode` walks each tree and `stepData` picks what belongs in a
 * step's `data`. Nested objects such as `selection` and `approvalPolicy` are passed on by
 * reference, so changing them in the result also changes the template.
 */
import type {
  ConditionPlanNode,
  ConditionStepData,
  ConditionTemplate,
  ConditionTemplateStep,
  FlatConditionTemplate,
} from "./model";
import { assertConditionTemplate } from "./validate";

/** The stored form of a template: parents before children, then the manual reviews. Throws when it isn't sound. */
export function flattenConditionTemplate(template: ConditionTemplate): FlatConditionTemplate {
  // Must come first: `parentKey`, `rootStepKey` and `manualReviewStepKey` identify a step just by
  // its key, which works only if keys are unique.
  assertConditionTemplate(template);
  const { routes, selection } = template.fulfillment;
  const steps = routes.flatMap((route, position) => flattenNode(route.plan, position));
  // Routes without a review drop out, so a review's index counts reviews, not routes. If just the
  // second of two routes has one, its position is 2 + 0 = 2.
  const reviews = routes.flatMap((route) => route.manualReview ?? []);
  return {
    fulfillment: {
      selection,
      routes: routes.map(({ key, title, description, plan, manualReview }) => ({
        key,
        title,
        ...(description !== undefined && { description }),
        rootStepKey: plan.key,
        ...(manualReview && { manualReviewStepKey: manualReview.key }),
      })),
    },
    steps: [
      ...steps,
      ...reviews.map(({ key, title, description, approvalPolicy, trigger, type }, index) => ({
        key,
        position: routes.length + index,
        title,
        ...(description !== undefined && { description }),
        data: { approvalPolicy, trigger, type },
      })),
    ],
  };
}

function flattenNode(node: ConditionPlanNode, position: number, parentKey?: string): ConditionTemplateStep[] {
  const data = stepData(node);
  if (!data) return [];
  const { key, title, description } = node;
  const step: ConditionTemplateStep = {
    key,
    position,
    ...(parentKey !== undefined && { parentKey }),
    ...(title !== undefined && { title }),
    ...(description !== undefined && { description }),
    data,
  };
  const children = "children" in node ? node.children : [];
  // The child's index becomes its position, so siblings count from 0 in every group.
  return [step, ...children.flatMap((child, index) => flattenNode(child, index, key))];
}

function stepData(node: ConditionPlanNode): ConditionStepData | undefined {
  switch (node.type) {
    case "all":
    case "sequence":
      return { type: node.type };
    case "any":
      return { type: node.type, selection: node.selection };
    case "document": {
      const { type, acquisition, documentTemplate, optionValues } = node;
      return { type, acquisition, documentTemplate, ...(optionValues && { optionValues }) };
    }
    case "verification": {
      const { type, start, verificationTemplate } = node;
      return { type, start, verificationTemplate };
    }
    case "confirmation":
      return { type: node.type, confirmations: node.confirmations };
    // `satisfies never` makes the type check fail when a new node type has no case above. At run
    // time such a node is logged, and `flattenNode` leaves it out together with its descendants.
    default:
      console.error(`Unknown node type: ${JSON.stringify(node satisfies never)}`);
      return undefined;
  }
}
