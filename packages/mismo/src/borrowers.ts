/*
 * Builds a record for each borrower role of a deal. What belongs to the person, such as names,
 * phones and mailing addresses, is read from the party; declarations, jobs, incomes and residences
 * are read from the role, and both are merged into one flat record. Expenses stand elsewhere in
 * the file, so they are read beforehand, passed in and matched by the role's label. The loan
 * officer is found among the same parties and goes through the same contact reader. Nothing is
 * kept between calls.
 */
import type { readExpenses } from "./balance-sheet";
import { type Deal, dealParties, partyRoles } from "./deal";
import { readEmployer, readIncome, telephoneAmong } from "./employment";
import { readDemographics } from "./demographics";
import { parseLoanAddress } from "./property";
import {
  asXmlRecord,
  factsOf,
  mapped,
  sumBelow,
  whenPresent,
  xmlBoolean,
  xmlDate,
  xmlExtension,
  xmlItems,
  xmlNumber,
  xmlPath,
  xmlString,
  xmlYesNoBoolean,
} from "./values";
import type { XmlRecord } from "./xml";

/**
 * The keys are in lower case because readRole lowers the file's word before it looks it up:
 * "Married" and "MARRIED" both arrive as "married".
 */
const MARITAL_STATUSES = { married: "married", unmarried: "unmarried", separated: "separated" } as const;
/**
 * Looked up with the file's own spelling, without lowering it first. A former "SecondHome" becomes
 * "SH".
 */
const PRIOR_USAGES = {
  PrimaryResidence: "PR",
  SecondHome: "SH",
  Investment: "IP",
  FHASecondaryResidence: "SR",
} as const;
const PRIOR_TITLES = { Sole: "S", JointWithSpouse: "SP", JointWithOtherThanSpouse: "O" } as const;

/** All borrowers of the loan. Lenders, creditors and agents are parties as well. */
export function readBorrowers(deal: Deal, expenses: ReturnType<typeof readExpenses>) {
  // A party can have several roles, and one without a borrower role adds nothing to the list. Two
  // borrower roles of one party would give two records with the same sourcePartyPath but their own
  // sourcePath. An expense that two borrowers share is listed under both: a shared 300 a month
  // would add up to 600 over all borrowers. An expense without owners is listed under none.
  return dealParties(deal.element).flatMap((party) =>
    partyRoles(party)
      .filter((role) => role.BORROWER !== undefined)
      .map((role) => ({
        ...readPerson(deal, party),
        ...readRole(deal, role),
        contact: readContact(party, xmlPath(role, "BORROWER", "BORROWER_DETAIL")),
        expenses: expenses.filter(({ borrowerLabels }) => borrowerLabels.includes(xmlString(role.label) ?? "")),
      })),
  );
}

/** The officer who takes the application. */
export function readLoanOfficer(deal: Deal) {
  // The role's type marks the officer, and the first such party in the file is taken.
  const officer = dealParties(deal.element).find((party) =>
    partyRoles(party).some((role) => xmlString(xmlPath(role, "ROLE_DETAIL").PartyRoleType) === "LoanOriginator"),
  );
  // Without this, a file with no officer would yield a record with an empty name instead of
  // undefined.
  if (!officer) return undefined;
  // An officer has no BORROWER_DETAIL. The empty record stands in for it, and readContact takes
  // nothing but the date of birth from there.
  const { fullName, email } = readContact(officer, {});
  return { fullName, email };
}

function readPerson(deal: Deal, party: XmlRecord) {
  // An address without a type counts as a mailing address; one of another type is left out.
  // Languages and addresses belong to the party, not to the role, so they are read here.
  return {
    sourcePartyPath: deal.pathOf(party),
    languages: whenPresent(party.LANGUAGES, (languages) =>
      xmlItems(languages, "LANGUAGE").map((language) => {
        // The code stands on the language itself, but the description of another language and the
        // refusal stand in its extension.
        const extension = xmlExtension(language, "LANGUAGE_EXTENSION");
        return {
          code: xmlString(language.LanguageCode),
          otherDescription: xmlString(extension.LanguageCodeOtherDescription),
          refusalIndicator: xmlBoolean(extension.LanguageRefusalIndicator),
        };
      }),
    ),
    mailingAddresses: xmlItems(party.ADDRESSES, "ADDRESS")
      .filter((address) => (xmlString(address.AddressType) ?? "Mailing") === "Mailing")
      .map((address) => ({ ...parseLoanAddress(address), sourcePath: deal.pathOf(address) })),
  };
}

/**
 * Two sources are needed: names, numbers and contact points hang on the party, while the date of
 * birth stands in the detail of the borrower role.
 */
function readContact(party: XmlRecord, detail: XmlRecord) {
  const name = xmlPath(party, "INDIVIDUAL", "NAME");
  const contactPoints = xmlItems(xmlPath(party, "INDIVIDUAL").CONTACT_POINTS, "CONTACT_POINT");
  // The order counts, since these parts are joined into the full name when the file doesn't state
  // one: "Ann" and "Lee" without a middle name give "Ann Lee". With no part at all the result is
  // an empty text, not undefined.
  const parts = [name.FirstName, name.MiddleName, name.LastName, name.SuffixName];
  // A party can list several identifiers, so the type decides which one is meant. The first of a
  // type is taken, and a missing type gives undefined.
  const taxNumber = (type: string) =>
    xmlString(
      xmlItems(party.TAXPAYER_IDENTIFIERS, "TAXPAYER_IDENTIFIER").find(
        (identifier) => xmlString(identifier.TaxpayerIdentifierType) === type,
      )?.TaxpayerIdentifierValue,
    );
  // The field phone holds the first number of whatever kind, and phones sorts them by kind, so the
  // same number may well stand in both.
  return {
    dateOfBirth: xmlDate(detail.BorrowerBirthDate),
    email: factsOf(contactPoints, (point) =>
      xmlString(asXmlRecord(point.CONTACT_POINT_EMAIL).ContactPointEmailValue),
    )[0],
    firstName: xmlString(name.FirstName),
    fullName: xmlString(name.FullName) ?? factsOf(parts, xmlString).join(" "),
    lastName: xmlString(name.LastName),
    middleName: xmlString(name.MiddleName),
    phone: telephoneAmong(contactPoints),
    phones: readPhones(contactPoints),
    ssn: taxNumber("SocialSecurityNumber"),
    itin: taxNumber("IndividualTaxpayerIdentificationNumber"),
    suffix: xmlString(name.SuffixName),
  };
}

/** The first number of each kind. Where none is called a mobile, one without a kind counts as the mobile. */
function readPhones(contactPoints: XmlRecord[]) {
  // Undefined is a kind of its own here: it picks the contact points that state no role type.
  const ofKind = (...kinds: (string | undefined)[]) =>
    telephoneAmong(
      contactPoints.filter((point) =>
        kinds.includes(xmlString(asXmlRecord(point.CONTACT_POINT_DETAIL).ContactPointRoleType)),
      ),
    );
  // With a work number A and a number B of no kind, mobile is B and work is A. A number of kind
  // "Other" can step in as the mobile too, but home and work have no such substitute.
  return { mobile: ofKind("Mobile") ?? ofKind(undefined, "Other"), home: ofKind("Home"), work: ofKind("Work") };
}

function readRole(deal: Deal, role: XmlRecord) {
  const borrower = asXmlRecord(role.BORROWER);
  const detail = asXmlRecord(borrower.BORROWER_DETAIL);
  // Declarations and demographics are spread onto the same level as the fields here. A field added
  // to one of those readers must not reuse a name from this list: a later one replaces an earlier
  // one without notice. Incomes aren't nested in their employers; the employerLabel of an income
  // matches the sourceLabel of an employer. The stated total is copied from the file and not
  // compared with the sum of the incomes.
  return {
    sourceLabel: xmlString(role.label),
    sourcePath: deal.pathOf(role),
    ...readDeclarations(asXmlRecord(borrower.DECLARATION)),
    bankruptcyChapters: whenPresent(borrower.BANKRUPTCIES, (bankruptcies) =>
      factsOf(xmlItems(bankruptcies, "BANKRUPTCY"), (bankruptcy) =>
        xmlString(asXmlRecord(bankruptcy.BANKRUPTCY_DETAIL).BankruptcyChapterType),
      ),
    ),
    ...readDemographics(asXmlRecord(borrower.GOVERNMENT_MONITORING)),
    communityPropertyStateResident: xmlBoolean(detail.CommunityPropertyStateResidentIndicator),
    counselingEvents: whenPresent(borrower.COUNSELING, readCounseling),
    dependentsAges: whenPresent(borrower.DEPENDENTS, (dependents) =>
      factsOf(xmlItems(dependents, "DEPENDENT"), (dependent) => xmlNumber(dependent.DependentAgeYearsCount)),
    ),
    dependentsCount: xmlNumber(detail.DependentCount),
    domesticRelationshipType: xmlString(detail.DomesticRelationshipType),
    employers: xmlItems(borrower.EMPLOYERS, "EMPLOYER").map((employer) => readEmployer(deal, employer)),
    housingExpenses: whenPresent(borrower.HOUSING_EXPENSES, readHousingExpenses),
    incomes: xmlItems(xmlPath(borrower, "CURRENT_INCOME", "CURRENT_INCOME_ITEMS"), "CURRENT_INCOME_ITEM").map((item) =>
      readIncome(deal, item),
    ),
    militaryEntitlementsAmount: sumBelow(borrower, "MonthlyMilitaryEntitlementsAmount"),
    statedTotalIncomeAmount: xmlNumber(
      xmlPath(borrower, "CURRENT_INCOME", "CURRENT_INCOME_DETAIL").URLABorrowerTotalMonthlyIncomeAmount,
    ),
    isDomesticRelationship: xmlBoolean(detail.DomesticRelationshipIndicator),
    jointAssetLiabilityReportingType: xmlString(detail.JointAssetLiabilityReportingType),
    maritalStatus: mapped(xmlString(detail.MaritalStatusType)?.toLowerCase(), MARITAL_STATUSES),
    militaryServices: whenPresent(borrower.MILITARY_SERVICES, (services) =>
      xmlItems(services, "MILITARY_SERVICE").map((service) => ({
        status: xmlString(service.MilitaryStatusType),
        branch: xmlString(service.MilitaryBranchType),
        expectedCompletionDate: xmlDate(service.MilitaryServiceExpectedCompletionDate),
      })),
    ),
    militaryStatus: xmlString(xmlPath(borrower, "MILITARY_SERVICES", "MILITARY_SERVICE").MilitaryStatusType),
    residences: xmlItems(borrower.RESIDENCES, "RESIDENCE").map((residence) => readResidence(deal, residence)),
    selfDeclaredMilitaryService: xmlBoolean(detail.SelfDeclaredMilitaryServiceIndicator),
    spousalVABenefitsEligibility: xmlBoolean(detail.SpousalVABenefitsEligibilityIndicator),
    vaFederalTaxAmount: xmlNumber(asXmlRecord(borrower.GOVERNMENT_BORROWER).VAFederalTaxAmount),
  };
}

function readDeclarations(declaration: XmlRecord) {
  const detail = asXmlRecord(declaration.DECLARATION_DETAIL);
  // Past homeownership and the intent to occupy are written as a word rather than as an indicator,
  // hence the other conversion. The usage and title of the former home are turned into short
  // codes: "Investment" becomes "IP" and "Sole" becomes "S". The relationship with the seller is
  // the one answer that stands in the extension.
  return {
    bankruptcyIndicator: xmlBoolean(detail.BankruptcyIndicator),
    firstTimeHomebuyer: xmlBoolean(detail.BorrowerFirstTimeHomebuyerIndicator),
    citizenshipResidencyType: xmlString(detail.CitizenshipResidencyType),
    declarationExplanations: whenPresent(declaration.DECLARATION_EXPLANATIONS, (explanations) =>
      xmlItems(explanations, "DECLARATION_EXPLANATION").map((explanation) => ({
        type: xmlString(explanation.DeclarationExplanationType),
        typeOtherDescription: xmlString(explanation.DeclarationExplanationTypeOtherDescription),
        description: xmlString(explanation.DeclarationExplanationDescription),
      })),
    ),
    fhaSecondaryResidence: xmlBoolean(detail.FHASecondaryResidenceIndicator),
    homeownerPastThreeYears: xmlYesNoBoolean(detail.HomeownerPastThreeYearsType),
    homeownerPastThreeYearsPropertyType: mapped(xmlString(detail.PriorPropertyUsageType), PRIOR_USAGES),
    homeownerPastThreeYearsTitleHeld: mapped(xmlString(detail.PriorPropertyTitleType), PRIOR_TITLES),
    intentToOccupy: xmlYesNoBoolean(detail.IntentToOccupyType),
    outstandingJudgements: xmlBoolean(detail.OutstandingJudgmentsIndicator),
    partyToLawsuit: xmlBoolean(detail.PartyToLawsuitIndicator),
    presentlyDelinquent: xmlBoolean(detail.PresentlyDelinquentIndicator),
    priorPropertyDeedInLieuConveyed: xmlBoolean(detail.PriorPropertyDeedInLieuConveyedIndicator),
    priorPropertyForeclosureCompleted: xmlBoolean(detail.PriorPropertyForeclosureCompletedIndicator),
    priorPropertyShortSaleCompleted: xmlBoolean(detail.PriorPropertyShortSaleCompletedIndicator),
    propertyProposedCleanEnergyLien: xmlBoolean(detail.PropertyProposedCleanEnergyLienIndicator),
    specialBorrowerSellerRelationship: xmlBoolean(
      xmlExtension(detail, "DECLARATION_DETAIL_EXTENSION").SpecialBorrowerSellerRelationshipIndicator,
    ),
    undisclosedBorrowedFunds: xmlBoolean(detail.UndisclosedBorrowedFundsIndicator),
    undisclosedBorrowedFundsAmount: xmlNumber(detail.UndisclosedBorrowedFundsAmount),
    undisclosedComakerOfNote: xmlBoolean(detail.UndisclosedComakerOfNoteIndicator),
    undisclosedCreditApplication: xmlBoolean(detail.UndisclosedCreditApplicationIndicator),
    undisclosedMortgageApplication: xmlBoolean(detail.UndisclosedMortgageApplicationIndicator),
  };
}

function readCounseling(counseling: XmlRecord) {
  // The events lie one level deeper than in the other lists of a borrower, in a container of their
  // own within COUNSELING.
  return xmlItems(counseling.COUNSELING_EVENTS, "COUNSELING_EVENT").map((event) => {
    const detail = asXmlRecord(event.COUNSELING_EVENT_DETAIL);
    return {
      completedDate: xmlDate(detail.CounselingCompletedDate),
      confirmationIndicator: xmlBoolean(detail.CounselingConfirmationIndicator),
      formatType: xmlString(detail.CounselingFormatType),
      formatTypeOtherDescription: xmlString(detail.CounselingFormatTypeOtherDescription),
      type: xmlString(detail.CounselingType),
    };
  });
}

/**
 * Shared with readLoanSetup, since the loan can carry a list of the same shape. The entries aren't
 * split by timing, so a caller that adds up amounts has to look at timingType first.
 */
export function readHousingExpenses(expenses: XmlRecord) {
  return xmlItems(expenses, "HOUSING_EXPENSE").map((expense) => ({
    type: xmlString(expense.HousingExpenseType),
    timingType: xmlString(expense.HousingExpenseTimingType),
    paymentAmount: xmlNumber(expense.HousingExpensePaymentAmount),
  }));
}

function readResidence(deal: Deal, residence: XmlRecord) {
  const detail = asXmlRecord(residence.RESIDENCE_DETAIL);
  // Homes of all residency types come in one list, told apart by residencyType. The monthly
  // expense is the rent stated for the landlord, so it is missing for a home without one.
  return {
    ...parseLoanAddress(residence.ADDRESS),
    sourcePath: deal.pathOf(residence),
    residencyType: xmlString(detail.BorrowerResidencyType),
    residencyBasisType: xmlString(detail.BorrowerResidencyBasisType),
    residencyDurationMonths: xmlNumber(detail.BorrowerResidencyDurationMonthsCount),
    monthlyExpenseAmount: xmlNumber(xmlPath(residence, "LANDLORD", "LANDLORD_DETAIL").MonthlyRentAmount),
  };
}
