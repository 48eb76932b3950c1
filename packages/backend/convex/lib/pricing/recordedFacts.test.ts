import { expect, test } from "vitest";
import type { Doc, Id } from "../../_generated/dataModel";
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

test.each<[string, string, string[], number]>([
  ["a couple that lets a house pays the rent of its own home once", "Investment", [], 180_000],
  ["a couple that moves into the new home pays no rent any more", "PrimaryResidence", [], 0],
  ["a co-signer who won't live there goes on paying theirs", "PrimaryResidence", ["leo"], 180_000],
])("%s", (_, value, staying, rent) => {
  const address = { addressLine1: "1 Elm St", city: "Portland", stateCode: "or", postalCode: "97214" };
  const home = { address, residencyType: "Current", residencyBasisType: "Rent", monthlyRentAmountCents: 180_000 };
  const residences = [
    { ...home, personId: "ada" },
    { ...home, personId: "leo" },
    { ...home, personId: "leo", residencyType: "Prior" },
  ] as Doc<"loanPersonResidences">[];
  const usage = { value } as Doc<"loanScenarios">["proposedPropertyUsageType"];
  expect(continuingRentCents({ usage, residences, staying: new Set(staying as Id<"loanPeople">[]) })).toBe(rent);
});
