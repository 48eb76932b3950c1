/*
 * Holds the condition library as plain data, composed with the builders when the module loads.
 * Templates with the same needs share one review or fulfillment constant, and the rest write out
 * their own routes. `copyPrebuiltCondition` picks an entry by its code, flattens it, and records
 * the code and version as the copy's origin. A copy of `verify_salary_hourly_income` therefore has
 * origin version 6 while its own version starts at 1.
 */
import { allOf, anyOf, document, orderedFallback, route, verification } from "./builders";
import type { ConditionTemplate } from "./model";
import { anyApproval, manualReviewAlways } from "./review-policy";

/**
 * Its key is still the general `manual_review` here. The stored key depends on the route that ends
 * in it, as with `manual_verification_manual_review` for the route "Manual Verification".
 */
const processorReview = manualReviewAlways({ approvalPolicy: anyApproval({ roles: ["processor"] }) });
/**
 * The policy's mode is "any", so a processor or an underwriter can approve alone; listing both
 * doesn't ask for two approvals. Both mortgage templates and the manual route of the income
 * template use this review, so a change to its roles reaches all three.
 */
const underwritingReview = manualReviewAlways({ approvalPolicy: anyApproval({ roles: ["processor", "underwriter"] }) });

/**
 * Three letter templates point to this same object. Editing it here changes all of them, and so
 * would changing it in place at run time through any one of them. A template that needs other
 * reviewers or routes must get a fulfillment of its own.
 */
const borrowerLetter = orderedFallback({
  routes: [route("Borrower Letter", document("letter_of_explanation"), { manualReview: processorReview })],
});

/**
 * Returns its argument untouched; the work is done by the types. `Code` is inferred from the
 * property names, so the exact codes stay known, while each value is checked as a
 * `ConditionTemplate`. An annotation of `Record<string, ConditionTemplate>` would widen the codes
 * to `string`. The rules on keys, groups and reviews are not checked here but when a template is
 * flattened.
 */
const defineTemplates = <Code extends string>(templates: Record<Code, ConditionTemplate>) => templates;

/** The library of conditions that every organisation can copy, in the order in which it is shown. */
export const prebuiltConditions = defineTemplates({
  credit_inquiry_letter_of_explanation: {
    name: "Credit Inquiry Explanation Letter",
    category: "credit",
    subjectType: "borrower",
    description: "Collect a signed borrower explanation for recent unmatched credit inquiries.",
    borrowerFacingDescription: "Explain whether each recent credit inquiry resulted in new credit.",
    version: 1,
    fulfillment: borrowerLetter,
  },
  employment_distance_letter_of_explanation: {
    name: "Employment Location Letter of Explanation",
    category: "income",
    subjectType: "borrower",
    description:
      "Collect a signed explanation when qualifying employment is more than 50 road miles from the comparison residence.",
    borrowerFacingDescription: "Explain how you will work at the qualifying employment location.",
    version: 1,
    fulfillment: borrowerLetter,
  },
  generic_letter_of_explanation: {
    name: "Letter of Explanation",
    category: "other",
    subjectType: "borrower",
    description: "Collect a borrower-authored and signed letter of explanation.",
    borrowerFacingDescription: "Provide and sign the requested explanation.",
    version: 1,
    fulfillment: borrowerLetter,
  },
  verify_alimony_income: {
    name: "Verify Alimony Income",
    category: "income",
    subjectType: "income",
    description: "Automatically run for every alimony income source being used to qualify.",
    version: 1,
    fulfillment: orderedFallback({
      routes: [
        route(
          "Alimony Verification",
          anyOf([document("alimony_court_order"), document("bank_statements", { options: { numberOfMonths: 6 } })]),
        ),
      ],
    }),
  },
  verify_current_mortgage_statement: {
    name: "Verify Current Loan Balance",
    category: "credit",
    subjectType: "debt",
    description: "Verify the current balance, required payment, due date, and property for a mortgage obligation.",
    borrowerFacingDescription: "Upload the most recent mortgage statement.",
    version: 2,
    fulfillment: orderedFallback({
      routes: [
        route(
          "Current Mortgage Statement",
          document("mortgage_statement", {
            title: "Verify Current Loan Balance",
            description: "Upload the most recent mortgage statement.",
          }),
          { manualReview: underwritingReview },
        ),
      ],
    }),
  },
  verify_mortgage_payment_history: {
    name: "Verify Last 12 Months Payment History",
    category: "credit",
    subjectType: "debt",
    description: "Verify the required consecutive payment history for a mortgage obligation.",
    borrowerFacingDescription:
      "Upload mortgage statements, bank statements showing each mortgage payment, or canceled checks covering the requested period.",
    version: 2,
    fulfillment: orderedFallback({
      routes: [
        route(
          "Verify Last 12 Months Payment History",
          document("mortgage_payment_history", {
            title: "Verify Last 12 Months Payment History",
            description:
              "Upload mortgage statements, bank statements showing each mortgage payment, or canceled checks covering the requested period.",
          }),
          { manualReview: underwritingReview },
        ),
      ],
    }),
  },
  verify_salary_hourly_income: {
    name: "Verify Salary / Hourly Income",
    category: "income",
    subjectType: "employer",
    description: "Automatically run for every salary or hourly income source being used to qualify.",
    version: 6,
    fulfillment: orderedFallback({
      routes: [
        route("Electronic Verification", document("electronic_income_employment_verification")),
        route(
          "Manual Verification",
          anyOf([
            allOf([document("paystub"), document("w2"), verification("verbal_voe")]),
            allOf([document("written_voe"), verification("verbal_voe")]),
          ]),
          { manualReview: underwritingReview },
        ),
      ],
    }),
  },
});

/**
 * Follows the library's property names, so a new entry extends it by itself. Copies keep their
 * code in `origin`, so after a rename `isPrebuiltConditionCode` answers false for the code that
 * older copies hold.
 */
export type PrebuiltConditionCode = keyof typeof prebuiltConditions;
