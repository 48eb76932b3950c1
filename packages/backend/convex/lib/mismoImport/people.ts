/*
 * Turns the borrowers of a parsed loan file into the shapes in which people, residences,
 * declarations and demographics are stored. The grouping into applications looks at the whole file
 * and gives one id per borrower, in file order; the other exported functions take a single
 * borrower and don't depend on each other's results. Dates, amounts and counts pass through the
 * helpers of facts, so a value that can't be used becomes undefined while the rest of the borrower
 * is kept.
 */
import type { Mismo34Loan } from "@velto/mismo/mismo-34-loan";
import type { Id } from "../../_generated/dataModel";
import {
  APPLICATION_TAKEN_METHOD_TYPES,
  BANKRUPTCY_CHAPTER_TYPES,
  CITIZEN_RESIDENCY_TYPES,
  MILITARY_BRANCHES,
  MILITARY_STATUSES,
  RESIDENCY_BASIS_TYPES,
} from "@velto/loan/vocabulary/loan-fields";
import { present } from "@velto/utils/present";
import type { NewPerson } from "../loan/loanPeople";
import type { Demographics } from "../../schema/people";
import type { NewRow } from "../rows";
import { sealedTaxNumber } from "../loan/taxNumber";
import { cents, count, date, known } from "./facts";

type Borrower = Mismo34Loan["borrowers"][number];
/**
 * Columns that the returned rows don't carry: whoever stores them has to add the ids and the time.
 */
type Owned = "loanId" | "personId" | "updatedAt";

/**
 * A question without an answer stays undefined, so that it never reads as a "No".
 */
const yesNo = (answer: boolean | undefined) => (answer === undefined ? undefined : answer ? "Yes" : "No");

const MARITAL_STATUSES = { married: "Married", unmarried: "Unmarried", separated: "Separated" } as const;

/** The application that each borrower is part of. A file tells who applies together; its order says nothing then. */
export function borrowerPairs({ borrowers, relationships }: Mismo34Loan): string[] {
  // A relationship without a type fails this test as well, since the optional call then gives
  // undefined.
  const partners = relationships.filter(({ type }) => type?.startsWith("ROLE_Shares"));
  // Position of the earliest borrower who has this label or shares a relationship with it,
  // whichever side each stands on. A borrower matches their own label, so a lookup from the list
  // always finds a position.
  const firstOf = (label: string | undefined) =>
    borrowers.findIndex(
      ({ sourceLabel }) =>
        sourceLabel === label ||
        partners.some(({ from, to }) => [from, to].includes(label) && [from, to].includes(sourceLabel)),
    );
  // Partners get the position of the earlier one: with A, B and C, where C is tied to A, this
  // gives 0, 1, 0. Without such ties neighbours are paired by order, and three borrowers give 0,
  // 0, 2.
  const firsts = borrowers.map(({ sourceLabel }, position) =>
    partners.length > 0 ? firstOf(sourceLabel) : position - (position % MOST_TOGETHER),
  );
  // A Set keeps the order of first appearance, so the ids count up from 1 without gaps: 0, 0, 2
  // becomes "1", "1", "2".
  const pairs = [...new Set(firsts)];
  return firsts.map((first) => String(1 + pairs.indexOf(first)));
}

/** An application has at most two borrowers; further ones apply beside them. */
const MOST_TOGETHER = 2;

/**
 * The pair and the primary flag are the caller's decision; nothing in the borrower is consulted
 * for them.
 */
export function importedPerson(
  borrower: Borrower,
  borrowerPairId: string,
  isPrimary: boolean,
  orgId: Id<"organizations">,
): NewPerson {
  const { contact, maritalStatus, mailingAddresses } = borrower;
  // Only the first mailing address is kept; an empty list leaves it undefined.
  const [mailingAddress] = mailingAddresses;
  return {
    ...namesOf(contact),
    birthDate: date(contact.dateOfBirth),
    maritalStatusType: maritalStatus && { value: MARITAL_STATUSES[maritalStatus] },
    email: contact.email,
    mobilePhone: contact.phones.mobile,
    homePhone: contact.phones.home,
    workPhone: contact.phones.work,
    dependents: dependentsOf(borrower),
    militaryServices: borrower.militaryServices?.map((service) => {
      // A status outside the list is kept as "Other" with the file's wording, whereas an unlisted
      // branch is dropped.
      const status = known(MILITARY_STATUSES, service.status);
      const branch = known(MILITARY_BRANCHES, service.branch);
      return {
        status: status ? { value: status } : { value: "Other", description: service.status },
        branch: branch && { value: branch },
        expectedCompletionDate: date(service.expectedCompletionDate),
      };
    }),
    mailingAddress: mailingAddress && addressOf(mailingAddress),
    taxpayerIdentifier: taxNumberOf(contact, orgId),
    borrower: { borrowerPairId, isPrimary },
  };
}

function taxNumberOf({ ssn, itin }: Borrower["contact"], orgId: Id<"organizations">) {
  // Exactly nine digits get their dashes, grouped three, two and four. Any other text, such as one
  // with dashes already, passes unchanged.
  const number = (ssn ?? itin)?.replace(/^(\d{3})(\d{2})(\d{4})$/, "$1-$2-$3");
  return number ? sealedTaxNumber(number, orgId, ssn ? "SSN" : "ITIN") : undefined;
}

/** Some systems write the whole name in one field. */
function namesOf(contact: Borrower["contact"]) {
  const { firstName, middleName, lastName, suffix: suffixName, fullName } = contact;
  if (firstName || lastName) return { firstName, middleName, lastName, suffixName };
  // Blanks at either end would yield empty words, which the filter removes before they are
  // counted.
  const words = fullName.split(/\s+/).filter(Boolean);
  // The last word becomes the last name and all before it the first name: "Ann Marie Lee" gives
  // "Ann Marie" and "Lee". A single word is a first name, with no last name.
  return { firstName: words.slice(0, Math.max(1, words.length - 1)).join(" "), lastName: words.slice(1).at(-1) };
}

function dependentsOf({ dependentsAges = [], dependentsCount }: Borrower): NewPerson["dependents"] {
  // The longer of both statements wins: a count of 3 with two ages gives three dependents, the
  // third without an age. A count above 30 is ignored, and the ages alone decide.
  const total = Math.max(count(dependentsCount, 30) ?? 0, dependentsAges.length);
  return total === 0
    ? undefined
    : Array.from({ length: total }, (_, index) => present({ ageYears: count(dependentsAges[index], 150) }));
}

/**
 * The part that home and mailing addresses have in common, so that one function converts both.
 */
type Address = Pick<
  Borrower["residences"][number],
  "streetAddress" | "unitNumber" | "city" | "state" | "zip" | "countryCode"
>;

function addressOf({ streetAddress, unitNumber, city, state, zip, countryCode }: Address) {
  return {
    addressLine1: streetAddress,
    unitIdentifier: unitNumber,
    city,
    stateCode: state,
    postalCode: zip,
    countryCode,
  };
}

/** Nobody lives in two places at once: of several current homes the first one counts. */
export function importedResidences({ residences }: Borrower): Omit<NewRow<"loanPersonResidences">, Owned>[] {
  // A home without a type counts as current too. Where all are "Prior" the index is -1, which no
  // position equals, so all stay prior.
  const current = residences.findIndex(({ residencyType }) => residencyType !== "Prior");
  return residences.map((residence, index) => ({
    address: addressOf(residence),
    residencyType: index === current ? "Current" : "Prior",
    residencyBasisType: known(RESIDENCY_BASIS_TYPES, residence.residencyBasisType),
    reportedDurationMonths: count(residence.residencyDurationMonths, 1200),
    monthlyRentAmountCents: cents(residence.monthlyExpenseAmount),
  }));
}

/**
 * Two of the codes end in the same usage, so the stored value no longer tells which one the file
 * had.
 */
const PRIOR_USAGES = { PR: "PrimaryResidence", SR: "SecondHome", SH: "SecondHome", IP: "Investment" } as const;
const PRIOR_TITLES = { S: "Sole", SP: "JointWithSpouse", O: "JointWithOtherThanSpouse" } as const;

export function importedDeclarations(borrower: Borrower): Omit<NewRow<"loanPersonDeclarations">, Owned> {
  const usage = borrower.homeownerPastThreeYearsPropertyType;
  const title = borrower.homeownerPastThreeYearsTitleHeld;
  return present({
    intentToOccupyType: yesNo(borrower.intentToOccupy),
    homeownerPastThreeYearsType: yesNo(borrower.homeownerPastThreeYears),
    priorPropertyUsageType: usage && PRIOR_USAGES[usage],
    priorPropertyTitleType: title && PRIOR_TITLES[title],
    specialBorrowerSellerRelationshipIndicator: borrower.specialBorrowerSellerRelationship,
    undisclosedBorrowedFundsIndicator: borrower.undisclosedBorrowedFunds,
    undisclosedBorrowedFundsAmountCents: cents(borrower.undisclosedBorrowedFundsAmount),
    undisclosedMortgageApplicationIndicator: borrower.undisclosedMortgageApplication,
    undisclosedCreditApplicationIndicator: borrower.undisclosedCreditApplication,
    propertyProposedCleanEnergyLienIndicator: borrower.propertyProposedCleanEnergyLien,
    undisclosedComakerOfNoteIndicator: borrower.undisclosedComakerOfNote,
    outstandingJudgmentsIndicator: borrower.outstandingJudgements,
    presentlyDelinquentIndicator: borrower.presentlyDelinquent,
    partyToLawsuitIndicator: borrower.partyToLawsuit,
    priorPropertyDeedInLieuConveyedIndicator: borrower.priorPropertyDeedInLieuConveyed,
    priorPropertyShortSaleCompletedIndicator: borrower.priorPropertyShortSaleCompleted,
    priorPropertyForeclosureCompletedIndicator: borrower.priorPropertyForeclosureCompleted,
    bankruptcyIndicator: borrower.bankruptcyIndicator,
    bankruptcyChapters: borrower.bankruptcyChapters?.flatMap((chapter) => {
      // Unlisted chapters drop out one by one. If none is left the list is empty, not undefined as
      // it is where the file has no list.
      const value = known(BANKRUPTCY_CHAPTER_TYPES, chapter);
      return value ? { value } : [];
    }),
    borrowerFirstTimeHomebuyerIndicator: borrower.firstTimeHomebuyer,
    citizenshipResidencyType: known(CITIZEN_RESIDENCY_TYPES, borrower.citizenshipResidencyType),
  });
}

/**
 * The answers are handed on as they were parsed; only the method of taking the application is
 * checked against a list.
 */
export function importedDemographics(borrower: Borrower): Demographics {
  return present({
    applicationTakenMethod: known(APPLICATION_TAKEN_METHOD_TYPES, borrower.applicationTakenMethod),
    hmdaEthnicity: borrower.hmdaEthnicity,
    hmdaEthnicityCollectedByObservation: borrower.hmdaEthnicityCollectedByObservation,
    hmdaEthnicityOrigins: borrower.hmdaEthnicityOrigins,
    hmdaEthnicityOriginOtherDescription: borrower.hmdaEthnicityOriginOtherDescription,
    hmdaGender: borrower.hmdaGender,
    hmdaGenderBothSelected: borrower.hmdaGenderBothSelected,
    hmdaGenderCollectedByObservation: borrower.hmdaGenderCollectedByObservation,
    hmdaRace: borrower.hmdaRace,
    hmdaRaceCollectedByObservation: borrower.hmdaRaceCollectedByObservation,
    hmdaRaceDesignations: borrower.hmdaRaceDesignations?.map(present),
    refusedEthnicity: borrower.refusedEthnicity,
    refusedGender: borrower.refusedGender,
    refusedRace: borrower.refusedRace,
  });
}
