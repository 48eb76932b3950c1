import { withPricingAssumptions } from "@velto/definitions/pricing-inputs";
import { expect, test } from "vitest";
import type { PricingAnswer, PricingAnswers } from "./loan-program";
import { applySupplementalPricingAnswer, catalogInputField, readPricingInputs } from "./pricing-answers";

const yes: PricingAnswer = { type: "boolean", value: true };
const no: PricingAnswer = { type: "boolean", value: false };
const months: PricingAnswer = { type: "number", value: 24 };
const NO_EVENT = "catalog:noCreditEvent";
const MONTHS = "catalog:creditEventMonths";

test.each<[string, PricingAnswers, string, PricingAnswer | undefined, PricingAnswers]>([
  ["no event removes the months", { [MONTHS]: months }, NO_EVENT, yes, { [NO_EVENT]: yes }],
  ["clearing the event removes the months", { [NO_EVENT]: no, [MONTHS]: months }, NO_EVENT, undefined, {}],
  ["an event keeps the months", { [MONTHS]: months }, NO_EVENT, no, { [MONTHS]: months, [NO_EVENT]: no }],
  ["months mean an event", { [NO_EVENT]: yes }, MONTHS, months, { [MONTHS]: months, [NO_EVENT]: no }],
  ["clearing the months keeps the event", { [NO_EVENT]: no, [MONTHS]: months }, MONTHS, undefined, { [NO_EVENT]: no }],
])("%s", (_, before, key, value, after) => {
  const given = structuredClone(before);
  expect(applySupplementalPricingAnswer(given, key, value)).toStrictEqual(after);
  expect(given).toStrictEqual(before);
});

test("reads the answers to pricing inputs and passes over all others", () => {
  expect(readPricingInputs()).toStrictEqual({});
  expect(
    readPricingInputs({
      "catalog:ltvPercent": { type: "number", value: 80 },
      "catalog:propertyType": { type: "enum", value: "condotel" },
      "Catalog:dtiPercent": months,
      "catalog:DTIPercent": months,
      "catalog:constructor": months,
      question: yes,
    }),
  ).toStrictEqual({ ltvPercent: 80, propertyType: "condotel" });
  expect(["catalog:", "catalog:toString", "ltvPercent"].map(catalogInputField)).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
});

test.each<PricingAnswers>([
  { "catalog:propertyType": { type: "enum", value: "Condo" } },
  { "catalog:ltvPercent": { type: "enum", value: "80" } },
  { "catalog:county": { type: "date", value: "2026-01-01" } },
])("refuses %j as a whole", (answers) => {
  expect(() => readPricingInputs({ "catalog:itin": yes, ...answers })).toThrow(
    "Update the saved pricing inputs in Terms.",
  );
});

test("assumptions fill only what nothing else gives", () => {
  expect(withPricingAssumptions({ itin: true, temporaryBuydown: undefined, termMonths: undefined })).toEqual({
    compassCredit: false,
    existingInvestorBorrower: false,
    foreignNational: false,
    itin: true,
    nonWarrantableCondo: false,
    shortTermRental: false,
    specPay: false,
    temporaryBuydown: "none",
  });
});
