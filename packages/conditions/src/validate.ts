/*
 * Checks the rules that the types can't express, such as key format, unique keys and groups that
 * aren't empty. `assertConditionTemplate` goes through the routes in order and hands one set of
 * step keys down through every plan and review. Each check throws through `ensure`, so the first
 * failure ends the walk.
 */
import type { ConditionPlanNode, ConditionTemplate, FulfillmentSelection } from "./model";
import type { ManualReview } from "./review-policy";
import { RuleError } from "@velto/utils/rule-error";

/**
 * The first character must be a letter, so "12_months" and the empty key both fail.
 */
const KEY_PATTERN = /^[a-z][a-z0-9_]*$/;

/** Returns when the template is sound; otherwise throws the first thing that is wrong with it. */
export function assertConditionTemplate({ version, fulfillment }: ConditionTemplate): void {
  const { routes, selection } = fulfillment;
  ensure(Number.isInteger(version) && version >= 1, "A condition template version must be a positive integer");
  ensure(routes.length > 0, "A condition template must contain a fulfillment route");
  assertSelection(selection, "Condition fulfillment");
  const routeKeys = new Set<string>();
  // Step keys are unique across the whole template, not just within a route. Route keys have their
  // own set, so a route and its root step may both be called "a".
  const stepKeys = new Set<string>();
  for (const route of routes) {
    assertKey(route.key, "Fulfillment route", routeKeys);
    assertNode(route.plan, stepKeys);
    if (route.manualReview) assertManualReview(route.manualReview, stepKeys);
  }
}

/**
 * A review's key is checked against the other steps, so a badly formed one is reported as a
 * "Manual review step" key but a duplicate as a "Condition step" key.
 */
function assertKey(key: string, subject: string, known: Set<string>, duplicateSubject = subject): void {
  ensure(KEY_PATTERN.test(key), `${subject} key "${key}" must be snake_case`);
  ensure(!known.has(key), `${duplicateSubject} key "${key}" is duplicated`);
  known.add(key);
}

function assertSelection(selection: FulfillmentSelection, subject: string): void {
  // With no reason to advance on, an ordered fallback could never leave its first alternative.
  const stuck = selection.type === "ordered_fallback" && selection.advanceOn.length === 0;
  ensure(!stuck, `${subject} must advance on at least one fallback reason`);
}

function assertNode(node: ConditionPlanNode, known: Set<string>): void {
  assertKey(node.key, "Condition step", known);
  if (node.type === "confirmation")
    ensure(node.confirmations.length > 0, `Confirmation step "${node.key}" must contain a prompt`);
  if (!("children" in node)) return;
  ensure(node.children.length > 0, `Condition group "${node.key}" must contain a child step`);
  if (node.type === "any") assertSelection(node.selection, `Condition group "${node.key}"`);
  for (const child of node.children) assertNode(child, known);
}

function assertManualReview({ key, trigger, approvalPolicy }: ManualReview, known: Set<string>): void {
  assertKey(key, "Manual review step", known, "Condition step");
  // 0 and 100 are both allowed. `Number.isFinite` also rejects numeric strings, which the
  // comparisons alone would let through.
  if (trigger.type === "below_confidence")
    ensure(
      Number.isFinite(trigger.minimumConfidence) && trigger.minimumConfidence >= 0 && trigger.minimumConfidence <= 100,
      "A manual review confidence threshold must be between 0 and 100",
    );
  ensure(approvalPolicy.roles.length > 0, "A manual review step must contain an approval role");
}

function ensure(condition: boolean, message: string): void {
  if (!condition) throw new RuleError(message);
}
