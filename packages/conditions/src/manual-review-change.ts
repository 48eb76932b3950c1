import type { ConditionStepData, ConditionTemplateStep, FlatConditionFulfillment } from "./model";
import { anyApproval, manualReviewAlways, REVIEWER_ROLE_LABELS } from "./review-policy";

interface ManualReviewWish {
  routeKey: string;
  /** The roles that may approve from now on; null takes the review away. */
  roles: readonly string[] | null;
  /**
   * The reviewers that the member saw when choosing. With them only the difference counts, so that two members who
   * change the reviewers at the same time don't undo each other's choice.
   */
  seenRoles?: readonly string[];
}

type ManualReviewChange<Step> =
  | { type: "none" }
  | { type: "refused"; reason: string }
  | { type: "add"; fulfillment: FlatConditionFulfillment; step: ConditionTemplateStep }
  | { type: "update"; step: Step; data: ConditionStepData }
  | { type: "remove"; fulfillment: FlatConditionFulfillment; step: Step | undefined };

const refused = (reason: string) => ({ type: "refused" as const, reason });

/** What has to change in a stored template so that its route ends in the wished review. */
export function changeManualReview<Step extends ConditionTemplateStep>(
  { fulfillment, steps }: { fulfillment: FlatConditionFulfillment; steps: readonly Step[] },
  { routeKey, roles, seenRoles }: ManualReviewWish,
): ManualReviewChange<Step> {
  const route = fulfillment.routes.find(({ key }) => key === routeKey);
  if (!route) return refused("This route no longer exists.");
  const withReview = (manualReviewStepKey: string | undefined): FlatConditionFulfillment => ({
    ...fulfillment,
    routes: fulfillment.routes.map((each) => {
      if (each !== route) return each;
      const { manualReviewStepKey: _before, ...rest } = route;
      return manualReviewStepKey === undefined ? rest : { ...rest, manualReviewStepKey };
    }),
  });
  const { manualReviewStepKey } = route;
  const step = steps.find(({ key }) => key === manualReviewStepKey);

  if (roles === null) {
    if (manualReviewStepKey === undefined) return { type: "none" };
    return { type: "remove", fulfillment: withReview(undefined), step };
  }
  if (manualReviewStepKey === undefined) {
    const key = `${routeKey}_manual_review`;
    if (steps.some((each) => each.key === key)) return refused("Another step of this template has the review's name.");
    const reviewers = mergeRoles([], roles);
    if (typeof reviewers === "string") return refused(reviewers);
    const { type, title, trigger, approvalPolicy } = manualReviewAlways({
      approvalPolicy: anyApproval({ roles: reviewers }),
    });
    const position = Math.max(-1, ...steps.map((each) => each.position)) + 1;
    return {
      type: "add",
      fulfillment: withReview(key),
      step: { key, position, title, data: { type, trigger, approvalPolicy } },
    };
  }
  if (step?.data.type !== "manual_review") return refused("The manual review of this route is missing.");
  const { approvalPolicy } = step.data;
  const reviewers = mergeRoles(approvalPolicy.roles, roles, seenRoles);
  if (typeof reviewers === "string") return refused(reviewers);
  return { type: "update", step, data: { ...step.data, approvalPolicy: { ...approvalPolicy, roles: reviewers } } };
}

/** The new reviewers, or the reason why they are refused. */
function mergeRoles(stored: readonly string[], wished: readonly string[], seen = stored): string[] | string {
  const added = [...new Set(wished)].filter((role) => !seen.includes(role) && !stored.includes(role));
  if (!added.every((role) => Object.hasOwn(REVIEWER_ROLE_LABELS, role))) return "Choose reviewers from the list.";
  const kept = stored.filter((role) => wished.includes(role) || !seen.includes(role));
  const roles = [...kept, ...added];
  return roles.length > 0 ? roles : "A manual review needs at least one reviewer.";
}
