import { splitTitle, titleWords } from "@velto/utils/title";
import { GIFTS, LIENS } from "./agency-kinds";
import type { LoanFile } from "./write-loan";

type Item<Name extends "borrowers" | "debts" | "assets" | "expenses"> = NonNullable<LoanFile[Name]>[number];
type Fact = [name: string, isKnown: unknown];

const unknownOf = (facts: readonly Fact[]) => facts.flatMap(([name, isKnown]) => (isKnown ? [] : name));

function jobFacts({ employers = [] }: Item<"borrowers">): Fact[] {
  const current = employers.filter(({ status }) => status === "Current");
  return [
    ["main job", current.every(({ classification }) => classification)],
    ...current.flatMap(({ fullName = "an employer", startDate, isSpecialRelationship }): Fact[] => [
      [`start date at ${fullName}`, startDate],
      [`relationship to ${fullName}`, isSpecialRelationship !== undefined],
    ]),
  ];
}

function borrowerFacts(borrower: Item<"borrowers">): Fact[] {
  const { contact = {}, residences = [], citizenshipResidencyType } = borrower;
  const home = residences.find(({ residencyType }) => residencyType !== "Prior") ?? {};
  return [
    ["Social Security number", contact.ssn || contact.itin],
    ["date of birth", contact.dateOfBirth],
    ["citizenship", citizenshipResidencyType],
    ["current address", home.streetAddress && home.city && home.state && home.zip],
    ["time at the current address", home.residencyDurationMonths !== undefined],
    ["housing (own or rent)", home.residencyBasisType],
    ...jobFacts(borrower),
  ];
}

const MONTHS_LEFT = "months left";

const needsMonths = ({ type = "", balance = 0, isBeingPaidOff }: Item<"debts">) =>
  balance > 0 && !isBeingPaidOff && !LIENS.includes(type);

/** What the agencies judge nobody without: each person, account or debt that lacks something, with what it is. */
export function missingFacts(file: LoanFile): { name: string; facts: string[] }[] {
  const { borrowers = [], debts = [], expenses = [], assets = [] } = file;
  return [
    ...borrowers.map((borrower, index) => {
      const { firstName, lastName } = borrower.contact ?? {};
      const name = [firstName, lastName].filter(Boolean).join(" ") || `Borrower ${index + 1}`;
      return { name, facts: unknownOf(borrowerFacts(borrower)) };
    }),
    ...debts.map((debt) => ({
      name: titleWords(debt.holderName) || "each debt",
      facts: unknownOf([[MONTHS_LEFT, !needsMonths(debt) || debt.remainingTermMonths !== undefined]]),
    })),
    ...expenses.map(({ type = "each expense", remainingTermMonths }) => ({
      name: splitTitle(type),
      facts: unknownOf([[MONTHS_LEFT, remainingTermMonths !== undefined]]),
    })),
    ...assets.map(({ type = "", holderName, fundsSourceType }) => ({
      name: holderName ? `the gift from ${holderName}` : "each gift",
      facts: unknownOf([["source", !GIFTS.includes(type) || fundsSourceType]]),
    })),
  ].filter(({ facts }) => facts.length > 0);
}
