import { isOtherHome } from "@velto/utils/same-address";
import { splitTitle, titleWords } from "@velto/utils/title";
import { GIFTS, LIENS } from "./agency-kinds";
import { LIEN } from "./deal";
import type { LoanFile } from "./write-loan";

type Item<Name extends "borrowers" | "debts" | "assets"> = NonNullable<LoanFile[Name]>[number];
type Fact = [name: string, isKnown: unknown];

interface Place {
  /** The page or the person with the fields for them. */
  place: string;
  facts: string[];
}

const placeOf = (place: string, facts: readonly Fact[]): Place => ({
  place,
  facts: facts.flatMap(([name, isKnown]) => (isKnown ? [] : name)),
});

/** The named records that lack a fact. */
const unknownOf = (name: string, of: readonly (string | undefined)[]): Fact => [
  `${name} (${[...new Set(of.map((each) => each || "unnamed"))].join(", ")})`,
  of.length === 0,
];

function borrowerFacts(borrower: Item<"borrowers">): Fact[] {
  const { contact = {}, residences = [], employers = [], citizenshipResidencyType } = borrower;
  const home = residences.find(({ residencyType }) => residencyType !== "Prior") ?? {};
  const jobs = employers.filter(({ status }) => status === "Current");
  const jobsWithout = (isKnown: (job: (typeof jobs)[number]) => unknown) =>
    jobs.flatMap((job) => (isKnown(job) ? [] : [job.fullName]));
  return [
    ["Social Security number", contact.ssn || contact.itin],
    ["date of birth", contact.dateOfBirth],
    ["citizenship", citizenshipResidencyType],
    ["current address", home.streetAddress && home.city && home.state && home.zip],
    ["years at address", home.residencyDurationMonths !== undefined],
    ["housing", home.residencyBasisType],
    ["main job", jobs.every(({ classification }) => classification)],
    unknownOf(
      "start date",
      jobsWithout(({ startDate }) => startDate),
    ),
    unknownOf(
      "relationship",
      jobsWithout(({ isSpecialRelationship }) => isSpecialRelationship !== undefined),
    ),
  ];
}

type House = NonNullable<LoanFile["properties"]>[number];

const placeIn = ({
  streetAddress,
  unitNumber,
  city,
  state,
  zip,
}: Partial<Pick<House, "streetAddress" | "unitNumber" | "city" | "state" | "zip">>) => ({
  street: streetAddress,
  unit: unitNumber,
  city,
  state,
  zip,
});

/** Whether a borrower lives in a home of their own that isn't among the real estate: a mortgage may rest on it. */
const hasUnlistedHome = ({ borrowers = [], properties = [] }: LoanFile) =>
  borrowers
    .flatMap(({ residences = [] }) => residences)
    .filter(({ residencyType, residencyBasisType }) => residencyType !== "Prior" && residencyBasisType === "Own")
    .some((home) => home.streetAddress && properties.every((house) => isOtherHome(placeIn(house), placeIn(home))));

/**
 * First mortgages that a new first mortgage would leave beside it on its home. One that names no home may be the mortgage
 * that it replaces, as long as no other is.
 */
function leftBeside({ loanSetup: terms = {}, properties = [], debts = [], relationships = [] }: LoanFile) {
  if (!terms.refiOrPurchase?.startsWith("refi") || (terms.lienPriorityType ?? "FirstLien") !== "FirstLien") return [];
  const home = properties.find(({ isSubjectProperty }) => isSubjectProperty)?.sourceLabel;
  const homeOf = ({ sourceLabel }: Item<"debts">) =>
    relationships.find(({ type, to }) => type === LIEN && to === sourceLabel)?.from;
  const mortgages = debts.filter(({ type, balance = 0 }) => type === "MortgageLoan" && balance > 0);
  const homeless = mortgages.filter((debt) => !homeOf(debt));
  // Only a cash-out may be the first loan on a home.
  const others = terms.refiOrPurchase === "refiCashOut" ? 1 : 0;
  const isNoneReplaced = homeless.length > others && !mortgages.some(({ isBeingPaidOff }) => isBeingPaidOff);
  return mortgages.filter(
    (debt) =>
      !debt.isBeingPaidOff &&
      !debt.subjectLoanResubordination &&
      home !== undefined &&
      (homeOf(debt) === home || (isNoneReplaced && homeless.includes(debt))),
  );
}

/** The missing facts without which the agencies judge no loan, by the page that asks for them. */
export function missingFacts(file: LoanFile): Place[] {
  const { borrowers = [], assets = [], properties = [], expenses = [], relationships = [] } = file;
  const { loanSetup: terms = {}, subjectProperty: home = {} } = file;
  const debts = (file.debts ?? []).filter(({ balance = 0 }) => balance > 0);
  const isLien = ({ type = "" }: Item<"debts">) => LIENS.includes(type);
  const hasHome = ({ sourceLabel }: Item<"debts">) =>
    relationships.some(({ type, to }) => type === LIEN && to === sourceLabel);
  const homeless = debts.filter((debt) => isLien(debt) && !hasHome(debt));
  // A house has to be listed before it can be chosen. A second mortgage may also rest on the home that is bought.
  const first = homeless.filter(({ paymentIncludesTaxesInsurance }) => paymentIncludesTaxesInsurance !== false);
  const isMortgaged = ({ sourceLabel }: House) =>
    relationships.some(({ type, from }) => type === LIEN && from === sourceLabel);
  const livesElsewhere = hasUnlistedHome(file);
  const free = properties.filter((house) => !isMortgaged(house) && !(house.isSubjectProperty && livesElsewhere));
  const beside = leftBeside(file);
  const ofUnlisted = first.length > free.length && !first.some((debt) => beside.includes(debt)) ? first : [];
  const namesOf = (rows: typeof debts) => rows.map(({ holderName }) => titleWords(holderName));
  const endless = debts.filter((debt) => !isLien(debt) && debt.remainingTermMonths === undefined);
  const endlessExpenses = expenses.filter(({ remainingTermMonths }) => remainingTermMonths === undefined);
  const unexplained = assets.filter(({ type = "", fundsSourceType }) => GIFTS.includes(type) && !fundsSourceType);
  return [
    placeOf("Terms", [
      ["purpose", terms.refiOrPurchase],
      ["product", terms.programProvider],
      ["occupancy", home.usageType && home.usageType !== "Other"],
      ["loan amount", terms.loanAmount],
      ["rate", terms.interestRate],
      ["term", terms.termInMonths],
      ["interest-only months", !terms.interestOnly || terms.interestOnlyTermInMonths],
    ]),
    placeOf("Real Estate", [
      ["value", home.estimatedValue || home.purchasePrice],
      ["property type & units", home.numberOfUnits],
      unknownOf("mortgaged home", namesOf(ofUnlisted)),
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
      unknownOf("property", namesOf(homeless.filter((debt) => !ofUnlisted.includes(debt)))),
      unknownOf("payoff of the old mortgage", namesOf(beside)),
      unknownOf("months left", [
        ...endless.map(({ holderName }) => titleWords(holderName)),
        ...endlessExpenses.map(({ type }) => splitTitle(type)),
      ]),
    ]),
    placeOf("Assets", [
      unknownOf(
        "source of the gift",
        unexplained.map(({ holderName }) => titleWords(holderName)),
      ),
    ]),
  ].filter(({ facts }) => facts.length > 0);
}
