import { literals } from "convex-helpers/validators";
import { defineTable } from "convex/server";
import { type Infer, v } from "convex/values";
import {
  vBankruptcyChapterType,
  vCitizenResidencyType,
  vMilitaryBranch,
  vMilitaryStatus,
  vResidencyBasisType,
} from "@velto/loan/vocabulary/loan-fields";
import { mismo } from "@velto/loan/vocabulary/mismo";
import { REFUSABLE } from "@velto/sequences/opt-out";
import { vAddress, vCents, vLoanId, vMembershipId, vOrgId } from "./shared";

export const personFields = {
  firstName: v.optional(v.string()),
  middleName: v.optional(v.string()),
  lastName: v.optional(v.string()),
  suffixName: v.optional(v.string()),
  birthDate: v.optional(v.string()),
  maritalStatusType: v.optional(v.object({ value: literals("Married", "Unmarried", "Separated") })),
  email: v.optional(v.string()),
  mobilePhone: v.optional(v.string()),
  homePhone: v.optional(v.string()),
  workPhone: v.optional(v.string()),
  dependents: v.optional(v.array(v.object({ ageYears: v.optional(v.number()) }))),
  militaryServices: v.optional(
    v.array(
      v.object({
        status: v.object({ value: vMilitaryStatus, description: v.optional(v.string()) }),
        branch: v.optional(v.object({ value: vMilitaryBranch, description: v.optional(v.string()) })),
        expectedCompletionDate: v.optional(v.string()),
      }),
    ),
  ),
  mailingAddress: v.optional(vAddress),
};

export const declarationFields = {
  intentToOccupyType: v.optional(mismo.IntentToOccupyBase),
  homeownerPastThreeYearsType: v.optional(mismo.HomeownerPastThreeYearsBase),
  priorPropertyUsageType: v.optional(mismo.PriorPropertyUsageBase),
  priorPropertyTitleType: v.optional(mismo.PriorPropertyTitleBase),
  specialBorrowerSellerRelationshipIndicator: v.optional(v.boolean()),
  undisclosedBorrowedFundsIndicator: v.optional(v.boolean()),
  undisclosedBorrowedFundsAmountCents: v.optional(vCents),
  undisclosedMortgageApplicationIndicator: v.optional(v.boolean()),
  undisclosedCreditApplicationIndicator: v.optional(v.boolean()),
  propertyProposedCleanEnergyLienIndicator: v.optional(v.boolean()),
  undisclosedComakerOfNoteIndicator: v.optional(v.boolean()),
  outstandingJudgmentsIndicator: v.optional(v.boolean()),
  presentlyDelinquentIndicator: v.optional(v.boolean()),
  partyToLawsuitIndicator: v.optional(v.boolean()),
  priorPropertyDeedInLieuConveyedIndicator: v.optional(v.boolean()),
  priorPropertyShortSaleCompletedIndicator: v.optional(v.boolean()),
  priorPropertyForeclosureCompletedIndicator: v.optional(v.boolean()),
  bankruptcyIndicator: v.optional(v.boolean()),
  bankruptcyChapters: v.optional(
    v.array(v.object({ value: vBankruptcyChapterType, description: v.optional(v.string()) })),
  ),
  borrowerFirstTimeHomebuyerIndicator: v.optional(v.boolean()),
  citizenshipResidencyType: v.optional(vCitizenResidencyType),
};

export const residenceFields = {
  address: vAddress,
  residencyType: literals("Current", "Prior"),
  residencyBasisType: v.optional(vResidencyBasisType),
  reportedDurationMonths: v.optional(v.number()),
  monthlyRentAmountCents: v.optional(vCents),
};

/** What the government has lenders ask, by the names under which loan files are read. */
export const demographicFields = {
  applicationTakenMethod: v.optional(mismo.ApplicationTakenMethodBase),
  hmdaEthnicity: v.optional(v.array(v.string())),
  hmdaEthnicityCollectedByObservation: v.optional(v.boolean()),
  hmdaEthnicityOriginOtherDescription: v.optional(v.string()),
  hmdaEthnicityOrigins: v.optional(v.array(v.string())),
  hmdaGender: v.optional(v.string()),
  hmdaGenderBothSelected: v.optional(v.boolean()),
  hmdaGenderCollectedByObservation: v.optional(v.boolean()),
  hmdaRace: v.optional(v.array(v.string())),
  hmdaRaceCollectedByObservation: v.optional(v.boolean()),
  hmdaRaceDesignations: v.optional(
    v.array(
      v.object({
        raceType: v.optional(v.string()),
        designationType: v.optional(v.string()),
        otherAsianDescription: v.optional(v.string()),
        otherPacificIslanderDescription: v.optional(v.string()),
      }),
    ),
  ),
  refusedEthnicity: v.optional(v.boolean()),
  refusedGender: v.optional(v.boolean()),
  refusedRace: v.optional(v.boolean()),
};
const vDemographics = v.object(demographicFields);
export type Demographics = Infer<typeof vDemographics>;

export const peopleTables = {
  contacts: defineTable({
    orgId: vOrgId,
    fullName: v.optional(v.string()),
    firstName: v.optional(v.string()),
    lastName: v.optional(v.string()),
    email: v.optional(v.string()),
    phone: v.optional(v.string()),
    /** Refused numbers and addresses that were corrected since. */
    earlierWays: v.optional(v.array(v.string())),
  })
    .index("by_orgId_phone", ["orgId", "phone"])
    .index("by_orgId_email", ["orgId", "email"])
    .index("by_orgId_phone_fullName", ["orgId", "phone", "fullName"])
    .index("by_orgId_email_fullName", ["orgId", "email", "fullName"]),

  /** What people have refused, and the number or address from which they said it: one row for each. */
  refusals: defineTable({
    orgId: vOrgId,
    way: v.string(),
    what: literals(...REFUSABLE),
    /** The words of the borrower, or of the member who heard them. */
    words: v.string(),
    at: v.number(),
    /** The loan that they spoke of: others at the number don't read the words. */
    loanId: v.optional(vLoanId),
    /** The member who recorded it. */
    membershipId: v.optional(vMembershipId),
    /** The number or address belongs to another person, who can't speak for the borrower. */
    isStranger: v.optional(v.literal(true)),
    /** Refused with a word such as "STOP", which the telephone company obeys as well. */
    isBlocked: v.optional(v.literal(true)),
    /** Our number that got the word: only "START" to it opens texts again. */
    blockedBy: v.optional(v.string()),
  }).index("by_orgId_way", ["orgId", "way"]),

  /**
   * Answers that haven't been understood yet. Until then nothing leaves to these people by itself; once a member has to
   * decide what an answer means, only the way by which it came stays silent.
   */
  unreadReplies: defineTable({
    orgId: vOrgId,
    from: v.string(),
    /** Who has signed it: couples share an address. */
    senderName: v.optional(v.string()),
    /** The address to which our letter went, when the answer came from another one. */
    addressee: v.optional(v.string()),
    /** The member who got the answer. */
    toId: vMembershipId,
    medium: literals("sms", "email", "call"),
    subject: v.optional(v.string()),
    words: v.array(v.object({ text: v.string(), at: v.number() })),
    loanId: v.optional(vLoanId),
    /**
     * The number or address that ties the reply to the loan: once that is corrected, the reply is no longer the loan's.
     */
    way: v.optional(v.string()),
    /** The text before the borrower's, from either side, or the letter that they answer. */
    beforeId: v.optional(v.union(v.id("smsMessages"), v.id("emailMessages"))),
    /** Set for a letter that only this member may read: only its refusals count. */
    isPrivate: v.optional(v.literal(true)),
    /** What we had written to them before, for a reader that comes late. */
    said: v.optional(v.array(v.string())),
    /** The member's task about it, which may be reopened. */
    taskId: v.optional(v.id("tasks")),
    /** When the language model is asked again, if it hasn't answered. */
    dueAt: v.optional(v.number()),
  })
    .index("by_orgId_from", ["orgId", "from"])
    .index("by_orgId_addressee", ["orgId", "addressee"])
    .index("by_dueAt", ["dueAt"]),

  loanPeople: defineTable({
    orgId: vOrgId,
    loanId: vLoanId,
    contactId: v.id("contacts"),
    position: v.number(),
    ...personFields,
    fullName: v.string(),
    taxpayerIdentifier: v.optional(v.object({ type: literals("SSN", "ITIN"), valueSealed: v.string() })),
    borrower: v.optional(v.object({ borrowerPairId: v.string(), isPrimary: v.boolean() })),
    legacyBorrowerId: v.optional(v.string()),
    /**
     * The number and address that a lead has named, in small letters, with the time at which the borrower answered from
     * there or a member confirmed it. A form proves nothing: it may name a stranger's address with a borrower's name.
     */
    unproven: v.optional(v.array(v.object({ way: v.string(), answeredAt: v.optional(v.number()) }))),
    updatedAt: v.number(),
  })
    .index("by_loanId_position", ["loanId", "position"])
    .index("by_contactId", ["contactId"])
    .index("by_orgId_homePhone", ["orgId", "homePhone"])
    .index("by_orgId_workPhone", ["orgId", "workPhone"])
    .index("by_legacyBorrowerId", ["legacyBorrowerId"]),

  loanPersonResidences: defineTable({
    loanId: vLoanId,
    personId: v.id("loanPeople"),
    ...residenceFields,
    /** Kept as earlier versions stored it. */
    startDate: v.optional(v.string()),
    endDate: v.optional(v.string()),
    landlordName: v.optional(v.string()),
    landlordPhone: v.optional(v.string()),
    updatedAt: v.number(),
  }).index("by_personId", ["personId"]),

  loanPersonDeclarations: defineTable({
    loanId: vLoanId,
    personId: v.id("loanPeople"),
    updatedAt: v.number(),
    ...declarationFields,
  }).index("by_personId", ["personId"]),

  loanPersonDemographics: defineTable({
    loanId: vLoanId,
    personId: v.id("loanPeople"),
    updatedAt: v.number(),
    answers: v.record(v.string(), v.any()),
  }).index("by_personId", ["personId"]),
};
