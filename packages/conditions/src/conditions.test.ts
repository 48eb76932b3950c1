/*
 * Pins down how condition templates are flattened, validated and keyed. The income template goes
 * through `flattenConditionTemplate` and its whole step list is compared, then each library
 * template is flattened to show that it passes validation. The refusal table works the other way
 * round: small helpers build a sound template, each row spoils one part of it, and the exact rule
 * that objects is matched by its message.
 */
import { describe, expect, test } from "vitest";
import { anyOf, document, keyFromTitle, orderedFallback, route } from "./builders";
import { flattenConditionTemplate } from "./flatten";
import type { ConditionFulfillment, ConditionTemplate, FulfillmentRoute } from "./model";
import { anyApproval, manualReviewAlways } from "./review-policy";
import { prebuiltConditions } from "./templates";
import { assertConditionTemplate } from "./validate";

/**
 * The given fields replace those of a sound single-route fulfillment, so a row spells out just
 * what it breaks: `template({ routes: [] })` still has a valid selection. `letter` is declared
 * further down, which works because the first call comes after both constants are set.
 */
const template = (fulfillment: Partial<ConditionFulfillment>, version = 1): ConditionTemplate => ({
  ...prebuiltConditions.generic_letter_of_explanation,
  version,
  fulfillment: { ...orderedFallback({ routes: [letter("Borrower Letter")] }), ...fulfillment },
});
/**
 * `change` is spread last, so it overrides what `route` built, including keys. That is how a row
 * can give a review the key "a" that the plan already has.
 */
const letter = (title: string, change: Partial<FulfillmentRoute> = {}): FulfillmentRoute => ({
  ...route(title, document("letter_of_explanation")),
  ...change,
});
const review = manualReviewAlways({ approvalPolicy: anyApproval({ roles: ["processor"] }) });

test("the stored form of the income condition", () => {
  const { steps, fulfillment } = flattenConditionTemplate(prebuiltConditions.verify_salary_hourly_income);
  // Order matters here: each parent comes directly before its descendants, and the review comes
  // after both trees. Positions restart at 0 inside each group, while the review gets 2 because
  // two routes take 0 and 1.
  expect(steps.map((step) => [step.key, step.parentKey, step.position, step.title, step.data.type])).toEqual([
    ["electronic_verification", undefined, 0, "Income eVerify", "document"],
    ["manual_verification", undefined, 1, undefined, "any"],
    ["manual_verification_1", "manual_verification", 0, undefined, "all"],
    ["manual_verification_1_1", "manual_verification_1", 0, "Paystub(s)", "document"],
    ["manual_verification_1_2", "manual_verification_1", 1, "W-2(s)", "document"],
    ["manual_verification_1_3", "manual_verification_1", 2, "Verbal VOE", "verification"],
    ["manual_verification_2", "manual_verification", 1, undefined, "all"],
    ["manual_verification_2_1", "manual_verification_2", 0, "WVOE", "document"],
    ["manual_verification_2_2", "manual_verification_2", 1, "Verbal VOE", "verification"],
    ["manual_verification_manual_review", undefined, 2, "Manual Review", "manual_review"],
  ]);
  // Index 4 is the W-2 step, counted in the order above. `toMatchObject` ignores fields that
  // aren't listed, such as `acquisition`.
  expect(steps[4]!.data).toMatchObject({
    optionValues: { coverage: "velto_recommended" },
    documentTemplate: { version: 2 },
  });
  expect(fulfillment.routes.map((entry) => entry.manualReviewStepKey)).toEqual([
    undefined,
    "manual_verification_manual_review",
  ]);
});

test("every library template is sound", () => {
  // Flattening validates first, so a template that breaks a rule fails here.
  for (const prebuilt of Object.values(prebuiltConditions))
    expect(() => flattenConditionTemplate(prebuilt)).not.toThrow();
});

describe("refuses", () => {
  const plan = document("paystub");
  // Validation stops at the first broken rule, so the message shows which check fired. Two titles
  // that differ just in case and punctuation both become `borrower_letter`, and the route check
  // reports this before the equal step keys are reached. The string "50" is refused as a threshold
  // because `Number.isFinite` doesn't convert its argument.
  test.each<[ConditionTemplate, string]>([
    [template({}, 0), "A condition template version must be a positive integer"],
    [template({ routes: [] }), "A condition template must contain a fulfillment route"],
    [
      template({ selection: { type: "ordered_fallback", advanceOn: [] } }),
      "Condition fulfillment must advance on at least one fallback reason",
    ],
    [template({ routes: [letter("12 Months")] }), 'Fulfillment route key "12_months" must be snake_case'],
    [template({ routes: [letter("…")] }), 'Fulfillment route key "" must be snake_case'],
    [
      template({ routes: [letter("Borrower Letter"), letter("borrower-letter")] }),
      'Fulfillment route key "borrower_letter" is duplicated',
    ],
    [
      template({ routes: [letter("A", { manualReview: { ...review, key: "a" } })] }),
      'Condition step key "a" is duplicated',
    ],
    [template({ routes: [route("A", anyOf([]))] }), 'Condition group "a" must contain a child step'],
    [
      template({ routes: [route("A", anyOf([plan], { selection: { type: "ordered_fallback", advanceOn: [] } }))] }),
      'Condition group "a" must advance on at least one fallback reason',
    ],
    [
      template({ routes: [letter("A", { plan: { type: "confirmation", key: "a", confirmations: [] } })] }),
      'Confirmation step "a" must contain a prompt',
    ],
    ...[100.5, -1, Number.NaN, Infinity, "50" as never].map((minimumConfidence): [ConditionTemplate, string] => [
      template({
        routes: [
          letter("A", { manualReview: { ...review, trigger: { type: "below_confidence", minimumConfidence } } }),
        ],
      }),
      "A manual review confidence threshold must be between 0 and 100",
    ]),
    [
      template({ routes: [letter("A", { manualReview: { ...review, approvalPolicy: anyApproval({ roles: [] }) } })] }),
      "A manual review step must contain an approval role",
    ],
  ])("%#: %s", (invalid, message) => {
    expect(() => assertConditionTemplate(invalid)).toThrow(message);
  });
});

// Digits may stand inside a key. A letter outside a to z is dropped, not replaced by its plain
// form, so "Élan" becomes `lan`; runs of other characters become one underscore, and none remain
// at the ends.
test.each([
  ["Verify Last 12 Months Payment History", "verify_last_12_months_payment_history"],
  ["  Élan / Co.  ", "lan_co"],
])("%s has the key %s", (title, key) => {
  expect(keyFromTitle(title)).toBe(key);
});
