import { v } from "convex/values";
import { Table } from "convex-helpers/server";
import { literals } from "convex-helpers/validators";
import {
  vApplicationTakenMethodType,
  vBankruptcyChapterType,
  vBorrowerType,
  vCitizenResidencyType,
  vDomesticRelationshipType,
  vHmdaEthnicityType,
  vHmdaGenderType,
  vHmdaRaceType,
  vMilitaryBranch,
  vMilitaryStatus,
} from "../vocabulary/loan-fields";
import { mismo } from "../vocabulary/mismo";

// An absent field hasn't been recorded; it never means "no".
const text = v.optional(v.string());
const number = v.optional(v.number());
const flag = v.optional(v.boolean());

// The free texts named "type" carry the words of imported loan files; any text is accepted.
const language = v.object({ code: text, otherDescription: text, refusalIndicator: flag });
const militaryService = v.object({ expectedCompletionDate: text, status: v.optional(vMilitaryStatus) });
const explanation = v.object({ description: text, type: text, typeOtherDescription: text });
const counselingEvent = v.object({
  completedDate: text,
  confirmationIndicator: flag,
  formatType: text,
  formatTypeOtherDescription: text,
  type: text,
});
const housingExpense = v.object({ paymentAmount: number, timingType: text, type: text });
const expense = v.object({
  excluded: flag,
  mismoKey: text,
  monthlyPaymentAmount: number,
  remainingTermMonths: number,
  type: text,
  typeOtherDescription: text,
});
const raceDesignation = v.object({
  designationType: text,
  otherAsianDescription: text,
  otherPacificIslanderDescription: text,
  raceType: v.optional(vHmdaRaceType),
});

/** What an application records about one of its borrowers. Name and contact details belong to the contact. */
export const Borrowers = Table("borrowers", {
  // Identity and bookkeeping
  appId: v.id("applications"),
  contactId: v.id("contacts"),
  orgId: v.id("organizations"),
  updatedAt: v.number(),
  isPrimary: flag,
  borrowerType: v.optional(vBorrowerType),
  isIndividualBorrower: flag,
  isCreditParticipant: flag,
  applicationTakenMethod: v.optional(vApplicationTakenMethodType),
  eConsent: flag,
  creditScore: number,
  isFirstTimeHomeBuyer: flag,

  // Personal situation
  maritalStatus: literals("married", "unmarried", "separated"),
  isDomesticRelationship: flag,
  domesticRelationshipType: v.optional(vDomesticRelationshipType),
  communityPropertyStateResident: flag,
  jointAssetLiabilityReportingType: v.optional(mismo.JointAssetLiabilityReportingBase),
  citizenType: v.optional(vCitizenResidencyType),
  citizenshipResidencyType: v.optional(vCitizenResidencyType),
  dependentsCount: number,
  dependentsAges: v.optional(v.array(v.number())),
  languages: v.optional(v.array(language)),

  // Military service
  selfDeclaredMilitaryService: flag,
  militaryBranch: v.optional(vMilitaryBranch),
  militaryStatus: v.optional(vMilitaryStatus),
  militaryServices: v.optional(v.array(militaryService)),
  spousalVABenefitsEligibility: flag,
  vaFederalTaxAmount: number,

  // URLA declarations
  intentToOccupy: flag,
  homeownerPastThreeYears: flag,
  /** PR: primary residence, SR: FHA secondary residence, SH: second home, IP: investment property. */
  homeownerPastThreeYearsPropertyType: v.optional(literals("PR", "SR", "SH", "IP")),
  /** Solely, with the spouse, with another person. */
  homeownerPastThreeYearsTitleHeld: v.optional(literals("S", "SP", "O")),
  fhaSecondaryResidence: flag,
  specialBorrowerSellerRelationship: flag,
  undisclosedBorrowedFunds: flag,
  undisclosedBorrowedFundsAmount: number,
  undisclosedMortgageApplication: flag,
  undisclosedCreditApplication: flag,
  propertyProposedCleanEnergyLien: flag,
  undisclosedComakerOfNote: flag,
  outstandingJudgements: flag,
  presentlyDelinquent: flag,
  partyToLawsuit: flag,
  priorPropertyDeedInLieuConveyed: flag,
  priorPropertyShortSaleCompleted: flag,
  priorPropertyForeclosureCompleted: flag,
  bankruptcyIndicator: flag,
  bankruptcyChapterType: v.optional(vBankruptcyChapterType),
  bankruptcyChapterTypes: v.optional(v.array(vBankruptcyChapterType)),
  isBeingAddedToTitle: flag,
  declarationExplanations: v.optional(v.array(explanation)),

  // Demographic information
  hmdaEthnicity: v.optional(v.array(vHmdaEthnicityType)),
  hmdaEthnicityOrigins: v.optional(v.array(v.string())),
  hmdaEthnicityCollectedByObservation: flag,
  refusedEthnicity: flag,
  /** Absent when both were selected. */
  hmdaGender: v.optional(vHmdaGenderType),
  hmdaGenderBothSelected: flag,
  hmdaGenderCollectedByObservation: flag,
  refusedGender: flag,
  hmdaRace: v.optional(v.array(vHmdaRaceType)),
  hmdaRaceDesignations: v.optional(v.array(raceDesignation)),
  hmdaRaceCollectedByObservation: flag,
  refusedRace: flag,

  // Counselling, expenses and addresses
  counselingEvents: v.optional(v.array(counselingEvent)),
  housingExpenses: v.optional(v.array(housingExpense)),
  expenses: v.optional(v.array(expense)),
  primaryAddressId: v.optional(v.id("properties")),
  mailingAddressId: v.optional(v.id("properties")),
  residenceIds: v.optional(v.array(v.id("properties"))),
});
