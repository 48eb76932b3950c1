import { splitTitle, titleWords } from "@velto/utils/title";
import { GIFTS, LIENS } from "./agency-kinds";
import { LIEN } from "./deal";
import type { LoanFile } from "./write-loan";

type Item<Name extends "borrowers" | "debts" | "assets"> = NonNullable<LoanFile[Name]>[number];
type Fact = [name: string, isKnown: unknown];

interface Place {
  /** The page or the person whose fields ask for them. */
  place: string;
  facts: string[];
}

const placeOf = (place: string, facts: readonly Fact[]): Place => ({
  place,
  facts: [...new Set(facts.flatMap(([name, isKnown]) => (isKnown ? [] : name)))],
});

function jobFacts({ employers = [] }: Item<"borrowers">): Fact[] {
  const current = employers.filter(({ status }) => status === "Current");
  return [
    ["main job", current.every(({ classification }) => classification)],
    ...current.flatMap(({ fullName, startDate, isSpecialRelationship }): Fact[] => [
      [`start date at ${fullName || "an employer"}`, startDate],
      [`relationship to ${fullName || "an employer"}`, isSpecialRelationship !== undefined],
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
    ["years at address", home.residencyDurationMonths !== undefined],
    ["housing", home.residencyBasisType],
    ...jobFacts(borrower),
  ];
}

const nameOf = ({ holderName }: Item<"debts">) => titleWords(holderName) || "a debt";

/** Whoever lends on a home that isn't on record, or might be another one. */
const lendersWithoutHome = ({ debts = [], relationships = [] }: LoanFile): string[] =>
  debts.flatMap((debt) => {
    const { type = "", balance = 0, sourceLabel } = debt;
    const hasHome = relationships.some((link) => link.type === LIEN && link.to === sourceLabel);
    return LIENS.includes(type) && balance > 0 && !hasHome ? nameOf(debt) : [];
  });

const endFacts = ({ debts = [], expenses = [] }: LoanFile): Fact[] => [
  ...debts.map((debt): Fact => {
    const { type = "", balance = 0, remainingTermMonths } = debt;
    return [
      `months left of ${nameOf(debt)}`,
      remainingTermMonths !== undefined || balance <= 0 || LIENS.includes(type),
    ];
  }),
  ...expenses.map(({ type, remainingTermMonths }): Fact => [
    `months left of ${splitTitle(type)}`,
    remainingTermMonths !== undefined,
  ]),
];

/** What the agencies judge no loan without, by where it is entered. */
export function missingFacts(file: LoanFile): Place[] {
  const { borrowers = [], assets = [], properties = [], loanSetup: terms = {}, subjectProperty: home = {} } = file;
  const homeless = lendersWithoutHome(file);
  const isOnRecord = properties.length > 0;
  return [
    placeOf("Terms", [
      ["purpose", terms.refiOrPurchase],
      ["product", terms.programProvider],
      ["occupancy", home.usageType && home.usageType !== "Other"],
      ["loan amount", terms.loanAmount],
      ["rate", terms.interestRate],
      ["term", terms.termInMonths],
    ]),
    placeOf("Real Estate", [
      ["value", home.estimatedValue || home.purchasePrice],
      ["property type & units", home.numberOfUnits],
      ...homeless.map((lender): Fact => [`home under ${lender}`, isOnRecord]),
    ]),
    placeOf("Borrowers", [["a borrower", borrowers.length > 0]]),
    ...borrowers.map((borrower, index) => {
      const { firstName, lastName } = borrower.contact ?? {};
      return placeOf(
        [firstName, lastName].filter(Boolean).join(" ") || `Borrower ${index + 1}`,
        borrowerFacts(borrower),
      );
    }),
    placeOf("Liabilities", [
      ...homeless.map((lender): Fact => [`property of ${lender}`, !isOnRecord]),
      ...endFacts(file),
    ]),
    placeOf(
      "Assets",
      assets.map(({ type = "", holderName, fundsSourceType }) => [
        `source of ${holderName ? `the gift from ${titleWords(holderName)}` : "a gift"}`,
        !GIFTS.includes(type) || fundsSourceType,
      ]),
    ),
  ].filter(({ facts }) => facts.length > 0);
}
