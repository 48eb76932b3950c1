import { expect, test } from "vitest";
import type { Doc } from "../../_generated/dataModel";
import { recordedFacts } from "./recordedFacts";
import { continuingRentCents } from "./rents";

test.each([
  ["2025-01-04", 24],
  ["2025-01-05", 23],
])("a business of %s is %i months old two years later, on January 4", (startDate, selfEmploymentMonths) => {
  const business = { personId: "ada", startDate, employmentStatusType: "Current", selfEmployedIndicator: true };
  const nothing = { purpose: undefined, state: undefined, borrowers: [], declarations: [], propertyCount: 0 };
  const employments = [business as Doc<"loanEmployments">];
  const facts = recordedFacts({ ...nothing, employments, at: Date.parse("2027-01-04T15:00:00Z") });
  expect(facts).toMatchObject({ selfEmploymentMonths });
});

test("a couple that lets a house pays the rent of its own home once, and no more for one that it has left", () => {
  const address = { addressLine1: "1 Elm St", city: "Portland", stateCode: "or", postalCode: "97214" };
  const home = { address, residencyType: "Current", residencyBasisType: "Rent", monthlyRentAmountCents: 180_000 };
  const residences = [home, { ...home }, { ...home, residencyType: "Prior" }] as Doc<"loanPersonResidences">[];
  expect(continuingRentCents({ value: "Investment" }, residences)).toBe(180_000);
});
