import { allOf, anyOf, document, orderedFallback, route } from "@velto/conditions/builders";
import { flattenConditionTemplate } from "@velto/conditions/flatten";
import type { ConditionTemplateStep, FlatFulfillmentRoute } from "@velto/conditions/model";
import { prebuiltConditions } from "@velto/conditions/templates";
import { expect, test } from "vitest";
import { cb } from "./build-flow";
import { toFulfillmentPlan } from "./fulfillment-plan";

const card = document("paystub");
const nodes = (...plans: Parameters<typeof route>[1][]) => {
  const routes = plans.map((plan, index) => route(`Route ${"ABC"[index]}`, plan));
  const { initialNodes, initialEdges } = cb.buildFlow(orderedFallback({ routes }));
  return {
    boxes: initialNodes.map(({ position, width, height }) => [position.x, position.y, width, height]),
    edges: initialEdges.map((edge) => edge.id),
  };
};

test("routes descend from the start to the end", () => {
  expect(nodes(card, card)).toEqual({
    boxes: [
      [0, 0, 25, 25],
      [75, 0, 250, 75],
      [375, 125, 250, 75],
      [675, 0, 25, 25],
    ],
    edges: [
      "start -> document:route_a",
      "fail:document:route_a -> document:route_b",
      "success:document:route_a -> end",
      "end:document:route_b -> end",
    ],
  });
  expect(nodes()).toEqual({
    boxes: [
      [0, 0, 25, 25],
      [50, 0, 25, 25],
    ],
    edges: ["start -> end"],
  });
});

test("groups are as large as what they hold", () => {
  const options = anyOf([allOf([card, card, card]), allOf([card, card])]);
  expect(nodes(card, options).boxes.slice(2)).toEqual([
    [375, 125, 596, 297],
    [1021, 0, 25, 25],
  ]);
  expect(nodes({ type: "sequence", key: "s", children: [card, card] }).boxes[1]).toEqual([75, 0, 524, 91]);
});

test("stored rows in any order give back each library template", () => {
  for (const template of Object.values(prebuiltConditions)) {
    const { fulfillment, steps } = flattenConditionTemplate(template);
    expect(toFulfillmentPlan(fulfillment, steps.toReversed())).toEqual(template.fulfillment);
    const rows = steps.map((step) => ({ ...step, _id: `id:${step.key}` }));
    expect(cb.buildFlowFromTemplate(fulfillment, rows).initialNodes[1]!.id).toBe(
      `id:${fulfillment.routes[0]!.rootStepKey}`,
    );
  }
});

const group = (key: string, parentKey?: string): ConditionTemplateStep => ({
  key,
  parentKey,
  position: 0,
  data: { type: "all" },
});
const untitled: ConditionTemplateStep = {
  key: "a",
  position: 0,
  data: { type: "confirmation", confirmations: ["Sure?"] },
};
const review: ConditionTemplateStep = {
  key: "a",
  position: 0,
  title: "Review",
  data: { type: "manual_review", trigger: { type: "always" }, approvalPolicy: { mode: "any", roles: ["processor"] } },
};

test.each<[ConditionTemplateStep[], Partial<FlatFulfillmentRoute>, string]>([
  [[], {}, "Missing condition template step: a"],
  [[untitled], {}, "Missing title for condition template step: a"],
  [[review], {}, "Manual review step cannot be used as a plan node: a"],
  [[group("a")], { manualReviewStepKey: "a" }, "Expected manual review step: a"],
  [[group("a", "b"), group("b", "a")], {}, "Condition template step contains itself: a"],
  [[group("a"), group("a")], {}, "Duplicate condition template step: a"],
])("%#: broken rows say what is wrong", (steps, change, message) => {
  const routes = [{ key: "r", title: "R", rootStepKey: "a", ...change }];
  expect(() => toFulfillmentPlan({ selection: { type: "parallel" }, routes }, steps)).toThrow(message);
});
