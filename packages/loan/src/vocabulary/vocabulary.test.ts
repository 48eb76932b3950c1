import { type GenericValidator, v } from "convex/values";
import { expect, test } from "vitest";
import { V_APPLICATION_STATUS, V_UNITED_STATE } from "./applications";
import { accepts } from "@velto/utils/check";
import { enumChoice } from "./enum-choice";
import * as fields from "./loan-fields";
import { LOAN_PIPELINE_LABELS, LOAN_STAGE_LABELS, vLoanStage, vLoanState } from "../loan-lifecycle";
import { vProductCode } from "./loan-terms";
import { mismo } from "./mismo";

test.each<[string, GenericValidator, unknown[], unknown[]]>([
  ["stage", vLoanStage, ["postClosing"], ["Lead", "post_closing", "onHold"]],
  ["state", vLoanState, ["approvedNotAccepted"], ["Active", "closed_incomplete"]],
  ["application status", V_APPLICATION_STATUS, ["0", "16"], ["17", "05", 5]],
  ["United States", V_UNITED_STATE, ["dc", "wy"], ["DC", "pr", ""]],
  ["product code", vProductCode, ["DSCR", "30FVM", "15FC"], ["10FC", "30fvm"]],
  ["amortization", mismo.AmortizationBase, ["Fixed"], ["fixed", null, undefined]],
  ["citizenship", mismo.CitizenshipResidencyBase, ["USCitizen"], ["UScitizen"]],
  ["income", mismo.IncomeBase, ["AccessoryUnitIincome"], ["AccessoryUnitIncome"]],
  ["income type", fields.vIncomeType, ["AccessoryUnitIncome"], ["AccessoryUnitIincome"]],
  ["gender", mismo.GenderBase, ["Male"], ["Other"]],
  ["property type", fields.vPropertyType, ["Multi-Family", "Co-op"], ["MultiFamily", "Coop", "Condominium"]],
  ["account type", fields.vCreditLiabilityAccountType, ["CreditCard"], ["creditCard"]],
  ["language", fields.vLanguageCode, ["SPA"], ["Spanish", "spa"]],
])("%s takes its members to the letter", (_, validator, members, others) => {
  expect(members.filter((value) => !accepts(validator, value))).toEqual([]);
  expect(others.filter((value) => accepts(validator, value))).toEqual([]);
});

// What a loan file brings is stored untranslated, so a list in an order of its own must still hold every value.
test.each([
  [fields.MILITARY_STATUSES, mismo.MilitaryStatusBase],
  [fields.PROPERTY_USAGE_TYPES, mismo.PropertyUsageBase],
  [fields.CONSTRUCTION_METHOD_TYPES, mismo.ConstructionMethodBase],
  [fields.PROJECT_LEGAL_STRUCTURE_TYPES, mismo.ProjectLegalStructureBase],
  [fields.PROJECT_DESIGN_TYPES, mismo.ProjectDesignBase],
] as const)("%j holds the standard's values", (list, enumeration) => {
  expect(new Set<string>(list)).toEqual(new Set(enumeration.members.map((member) => member.value)));
});

test("pickers list the labels by key, with the stages first", () => {
  expect(Object.values(LOAN_STAGE_LABELS)).toEqual([
    "Application",
    "Closing",
    "Lead",
    "Post-Closing",
    "Processing",
    "Underwriting",
  ]);
  expect(Object.keys(LOAN_PIPELINE_LABELS).slice(5, 8)).toEqual(["underwriting", "conditionallyApproved", "onHold"]);
});

test("a choice describes nothing but its Other", () => {
  const choice = enumChoice(mismo.PropertyEstateBase);
  const values = [{ value: "Other" }, { value: "Other", description: "Life estate" }, { value: "Leasehold" }];
  expect(values.every((value) => accepts(choice, value))).toBe(true);
  expect(accepts(choice, { value: "Leasehold", description: "" })).toBe(false);
  expect(accepts(choice, { value: "leasehold" })).toBe(false);
  expect(() => enumChoice(v.union(v.literal("Yes"), v.literal("No")))).toThrow(
    "enumChoice requires an enumeration containing Other",
  );
});
