import { resolveLoanLimitCounty } from "@velto/compliance/loan-limits/counties";
import { stateNames } from "@velto/definitions/us-states";
import type { Mismo34Loan } from "@velto/mismo/mismo-34-loan";
import { dollarsToCents } from "@velto/utils/money";
import type { Doc, Id } from "../_generated/dataModel";
import {
  ASSET_TYPES,
  ATTACHMENT_TYPES,
  LIABILITY_TYPES,
  LIEN_PRIORITY_TYPES,
  MILITARY_STATUSES,
  PROPERTY_USAGE_TYPES,
  RESIDENCY_BASIS_TYPES,
} from "../../validators/loan-fields";
import { mismo } from "../../validators/mismo";
import { type ClassifiedPropertyType, propertyFromMismo } from "../../validators/property-classification";
import { isCalendarDate } from "./calendarDate";
import type { NewProperty, NewScenario } from "./createLoan";
import type { NewPerson } from "./people";
import type { NewRow } from "./rows";
import { seal } from "./seal";

// What a loan file holds, as the tables hold it. Files come from anybody's system: a code outside the lists, an amount
// that is none and a date that doesn't exist are left out, and never keep the rest of the file from being stored.

type Borrower = Mismo34Loan["borrowers"][number];
type Property = Omit<NonNullable<Mismo34Loan["subjectProperty"]>, "isSubjectProperty" | "sourcePath">;
type Income = Borrower["incomes"][number];
type Owned = "loanId" | "personId" | "updatedAt";

function known<Code extends string>(codes: readonly Code[], value: string | undefined): Code | undefined {
  return codes.find((code) => code === value);
}

const valuesOf = <Code extends string>(enumeration: { members: { value: Code }[] }) =>
  enumeration.members.map((member) => member.value);

/** Larger than any loan, and far below the largest number of cents that stays exact. */
const LARGEST_AMOUNT = 1e12;

export function cents(dollars: number | undefined): number | undefined {
  return dollars !== undefined && dollars >= 0 && dollars <= LARGEST_AMOUNT ? dollarsToCents(dollars) : undefined;
}

function usd(dollars: number | undefined): number | undefined {
  const amount = cents(dollars);
  return amount === undefined ? undefined : amount / 100;
}

export const importedDate = (text: string | undefined) => (text && isCalendarDate(text) ? text : undefined);

/** Months of a term, an age or a number of children. */
function count(value: number | undefined, largest: number): number | undefined {
  return value !== undefined && Number.isInteger(value) && value >= 0 && value <= largest ? value : undefined;
}

/** Defaults hold only where the record lacks the member altogether. */
function present<Fields extends object>(fields: Fields): Fields {
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as Fields;
}

const yesNo = (answer: boolean | undefined) => (answer === undefined ? undefined : answer ? "Yes" : "No");

// --- People ---

const MARITAL_STATUSES = { married: "Married", unmarried: "Unmarried", separated: "Separated" } as const;

export function importedPerson(borrower: Borrower, position: number, orgId: Id<"organizations">): NewPerson {
  const { contact, maritalStatus, mailingAddresses } = borrower;
  const [mailingAddress] = mailingAddresses;
  return {
    ...namesOf(contact),
    birthDate: importedDate(contact.dateOfBirth),
    maritalStatusType: maritalStatus && { value: MARITAL_STATUSES[maritalStatus] },
    email: contact.email,
    mobilePhone: contact.phone,
    dependents: dependentsOf(borrower),
    militaryServices: borrower.militaryServices?.map((service) => {
      const status = known(MILITARY_STATUSES, service.status);
      return {
        status: status ? { value: status } : { value: "Other", description: service.status },
        expectedCompletionDate: importedDate(service.expectedCompletionDate),
      };
    }),
    mailingAddress: mailingAddress && addressOf(mailingAddress),
    taxpayerIdentifier: contact.ssn
      ? { type: "SSN", valueSealed: seal(contact.ssn.replace(/^(\d{3})(\d{2})(\d{4})$/, "$1-$2-$3"), orgId) }
      : undefined,
    // An application has at most two borrowers; further ones apply beside them.
    borrower: { borrowerPairId: String(1 + Math.floor(position / 2)), isPrimary: position === 0 },
  };
}

/** Some systems write the whole name in one field. */
function namesOf(contact: Borrower["contact"]) {
  const { firstName, middleName, lastName, suffix: suffixName, fullName } = contact;
  if (firstName || lastName) return { firstName, middleName, lastName, suffixName };
  const words = fullName.split(/\s+/).filter(Boolean);
  return { firstName: words.slice(0, Math.max(1, words.length - 1)).join(" "), lastName: words.slice(1).at(-1) };
}

function dependentsOf({ dependentsAges = [], dependentsCount }: Borrower): NewPerson["dependents"] {
  const total = Math.max(count(dependentsCount, 30) ?? 0, dependentsAges.length);
  return total === 0
    ? undefined
    : Array.from({ length: total }, (_, index) => present({ ageYears: count(dependentsAges[index], 150) }));
}

type Address = Pick<Property, "streetAddress" | "unitNumber" | "city" | "state" | "zip" | "countryCode">;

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
  const current = residences.findIndex(({ residencyType }) => residencyType !== "Prior");
  return residences.map((residence, index) => ({
    address: addressOf(residence),
    residencyType: index === current ? "Current" : "Prior",
    residencyBasisType: known(RESIDENCY_BASIS_TYPES, residence.residencyBasisType),
    reportedDurationMonths: count(residence.residencyDurationMonths, 1200),
    monthlyRentAmountCents: cents(residence.monthlyExpenseAmount),
  }));
}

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
  });
}

export function importedDemographics(borrower: Borrower): Doc<"loanPersonDemographics">["answers"] {
  return present({
    applicationTakenMethod: borrower.applicationTakenMethod,
    hmdaEthnicity: borrower.hmdaEthnicity,
    hmdaEthnicityCollectedByObservation: borrower.hmdaEthnicityCollectedByObservation,
    hmdaEthnicityOrigins: borrower.hmdaEthnicityOrigins,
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

// --- Work and income ---

export function importedEmployment(employer: Borrower["employers"][number]) {
  const endDate = importedDate(employer.endDate);
  return {
    employerName: employer.fullName,
    positionDescription: employer.positionDescription,
    startDate: importedDate(employer.startDate),
    endDate,
    employmentStatusType:
      known(["Current", "Previous"] as const, employer.status) ?? (endDate ? "Previous" : ("Current" as const)),
    selfEmployedIndicator: employer.isSelfEmployment,
  };
}

const INCOME_TYPES = valuesOf(mismo.IncomeBase);

export function importedIncome({ incomeType, incomeTypeOtherDescription, monthlyTotalAmount }: Income) {
  // Stored in the standard's own spelling.
  const value = known(INCOME_TYPES, incomeType === "AccessoryUnitIncome" ? "AccessoryUnitIincome" : incomeType);
  return {
    incomeType: present({
      value: value ?? "Other",
      description: incomeTypeOtherDescription ?? (value ? undefined : incomeType),
    }),
    monthlyAmountCents: cents(monthlyTotalAmount),
  };
}

const QUICK_CHECK_KEYS = {
  Base: "Base",
  Overtime: "Overtime",
  Bonus: "Bonus",
  Commissions: "Commissions",
  TipIncome: "Tips",
  Other: "Other",
  SelfEmploymentIncome: "SelfEmploymentIncome",
} as const;

/** What the job's quick check shows, so that its first edit keeps the other amounts of the file. */
export function quickCheckAmounts(incomes: Income[]): Doc<"loanIncomeCalculations">["quickCheckAmounts"] {
  const amounts: Doc<"loanIncomeCalculations">["quickCheckAmounts"] = {};
  for (const { incomeType, monthlyTotalAmount } of incomes) {
    const type = known(Object.keys(QUICK_CHECK_KEYS) as (keyof typeof QUICK_CHECK_KEYS)[], incomeType);
    const amount = usd(monthlyTotalAmount);
    if (type && amount !== undefined)
      amounts[QUICK_CHECK_KEYS[type]] = usd((amounts[QUICK_CHECK_KEYS[type]] ?? 0) + amount);
  }
  return amounts;
}

// --- Property and balance sheet ---

const PROPERTY_TYPES = {
  SingleFamily: "singleFamily",
  Condo: "condo",
  PUD: "pud",
  Manufactured: "manufactured",
  "Co-op": "coOp",
  "Multi-Family": "multiUnit",
} as const satisfies Record<Property["propertyType"], ClassifiedPropertyType>;

export function importedProperty(property: Property): NewProperty {
  const { state = "", usageType } = property;
  const propertyType = PROPERTY_TYPES[property.propertyType];
  const classification = classificationOf(property);
  return {
    streetAddress: property.streetAddress ?? "",
    unitNumber: property.unitNumber,
    city: property.city ?? "",
    state: Object.hasOwn(stateNames, state) ? state : "",
    zip: property.zip ?? "",
    countryCode: property.countryCode,
    county: countyOf(property),
    propertyType,
    // Of two descriptions that disagree, the plain type holds.
    classification: classification?.type === propertyType ? classification : undefined,
    usageType: known(PROPERTY_USAGE_TYPES, usageType === "Investor" ? "Investment" : usageType),
    acquisitionDate: importedDate(property.acquisitionDate),
    yearBuilt: property.yearBuilt,
    estimatedValue: usd(property.estimatedValue),
    purchasePrice: usd(property.purchasePrice),
    appraisedValue: usd(property.appraisedValue),
    grossRentalIncome: usd(property.grossRentalIncome),
  };
}

function classificationOf(property: Property) {
  return propertyFromMismo({
    AttachmentType: known(ATTACHMENT_TYPES, property.attachmentType),
    ConstructionMethodType: known(valuesOf(mismo.ConstructionMethodBase), property.constructionMethodType),
    FinancedUnitCount: property.numberOfUnits,
    PUDIndicator: property.isPud,
    ProjectLegalStructureType: known(valuesOf(mismo.ProjectLegalStructureBase), property.projectLegalStructureType),
    PropertyEstateType: known(valuesOf(mismo.PropertyEstateBase), property.propertyEstateType),
  });
}

/** As the loan limits spell it, if they know the place. */
function countyOf({ state, county, fipsStateNumericCode = "", fipsCountyCode = "" }: Property): string | undefined {
  const fips = fipsStateNumericCode + fipsCountyCode;
  const found =
    resolveLoanLimitCounty({ state, county }) ??
    (fips.length === 5 ? resolveLoanLimitCounty({ state, countyFips: fips }) : undefined);
  return found?.name ?? county;
}

export function importedAsset(asset: Mismo34Loan["assets"][number]) {
  return {
    holderName: asset.holderName ?? "",
    accountId: asset.accountId,
    type: known(ASSET_TYPES, asset.type) ?? "Other",
    amount: usd(asset.amount),
    isVerified: false,
  };
}

export function importedLiability(debt: Mismo34Loan["debts"][number]) {
  return {
    holderName: debt.holderName ?? "",
    accountId: debt.accountId,
    type: known(LIABILITY_TYPES, debt.type) ?? "Other",
    balance: usd(debt.balance),
    highLimit: usd(debt.helocMaximumBalanceAmount),
    monthlyPayment: usd(debt.monthlyPayment),
  };
}

// --- Terms ---

const PURPOSES = {
  purchase: { kind: "purchase" },
  refi: { kind: "refinance", cashOut: "NoCashOut" },
  refiCashOut: { kind: "refinance", cashOut: "CashOut" },
} as const;
const OCCUPANCIES = { primary: "PrimaryResidence", secondary: "SecondHome", investment: "Investment" } as const;

export function importedScenario({ loanSetup }: Mismo34Loan): NewScenario {
  const { programProvider, refiOrPurchase, occupancy, amortizationType, interestRate } = loanSetup;
  const termMonths = count(loanSetup.termInMonths, 600) || undefined;
  return present({
    purpose: refiOrPurchase && PURPOSES[refiOrPurchase],
    program: programProvider && { family: programProvider },
    baseLoanAmountCents: cents(loanSetup.loanAmount),
    purchasePriceAmountCents: cents(loanSetup.purchasePrice),
    rate: {
      kind: amortizationType === "AdjustableRate" ? ("adjustable" as const) : ("fixed" as const),
      noteRatePercent: interestRate !== undefined && interestRate >= 0 && interestRate < 100 ? interestRate : undefined,
      firstRateChangeMonths: count(loanSetup.armFixedPeriodMonths, 600),
    },
    maturityTermMonths: termMonths,
    amortizationTermMonths: termMonths,
    lienPriorityType: known(LIEN_PRIORITY_TYPES, loanSetup.lienPriorityType),
    proposedPropertyUsageType: occupancy && { value: OCCUPANCIES[occupancy] },
  });
}

/** Taxes and insurance of the new loan, which files state by the month. */
export function importedHousingCosts({ loanSetup }: Mismo34Loan) {
  const yearly = (type: string) => {
    const expense = loanSetup.housingExpenses?.find((item) => item.type === type && item.timingType === "Proposed");
    const monthly = cents(expense?.paymentAmount);
    return monthly === undefined ? undefined : monthly * 12;
  };
  return present({
    annualPropertyTaxAmountCents: yearly("RealEstateTax"),
    annualInsuranceAmountCents: yearly("HomeownersInsurance"),
  });
}
