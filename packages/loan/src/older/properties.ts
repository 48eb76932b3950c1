import { PROPERTY_TYPES, PROPERTY_USAGE_TYPES, UNIT_TYPES } from "@velto/definitions/loan-definitions";
import { v } from "convex/values";
import { Table } from "convex-helpers/server";
import { literals } from "convex-helpers/validators";
import { V_UNITED_STATE } from "../vocabulary/applications";
import {
  vAttachmentType,
  vConstructionMethodType,
  vOwnedPropertyDispositionStatusType,
  vProjectDesignType,
  vProjectLegalStructureType,
  vPropertyEstateType,
  vPropertyType,
  vResidencyBasisType,
} from "../vocabulary/loan-fields";

// An absent field hasn't been recorded; it never means "no".
const text = v.optional(v.string());
const number = v.optional(v.number());
const flag = v.optional(v.boolean());

/**
 * Every address of an application: the subject property, what the borrowers own, and where they live, lived and get
 * their mail. Amounts are in dollars.
 */
export const Properties = Table("properties", {
  // Identity and address
  appId: v.id("applications"),
  orgId: v.id("organizations"),
  losId: text,
  streetAddress: v.string(),
  unitNumber: text,
  unitType: v.optional(literals(...UNIT_TYPES)),
  city: v.string(),
  state: V_UNITED_STATE,
  zip: v.string(),
  county: text,
  countryCode: text,
  latitude: number,
  longitude: number,
  fipsStateNumericCode: text,
  fipsCountyCode: text,
  censusTractIdentifier: text,
  msaIdentifier: text,
  communityPropertyState: flag,

  // Role of the row
  isSubjectProperty: flag,
  ownedByBorrowerIds: v.optional(v.array(v.id("borrowers"))),
  disposition: v.optional(vOwnedPropertyDispositionStatusType),
  ownedPropertyLienUPBAmount: number,
  residencyType: v.optional(literals("Current", "Prior", "Mailing")),
  residencyBasisType: v.optional(vResidencyBasisType),
  residencyDurationMonths: number,
  monthlyExpenseAmount: number,

  // Value, costs and income
  estimatedValue: v.number(),
  appraisedValue: number,
  appraisalIdentifier: text,
  propertyDataIdentifier: text,
  purchasePrice: number,
  salesConcessionAmounts: v.optional(v.array(v.number())),
  totalSalesConcessionAmount: number,
  annualPropertyTaxes: number,
  /** Homeowner's insurance. */
  annualHoi: number,
  annualHoa: number,
  propertyTaxCalcStatus: v.optional(literals("pending", "success", "error")),
  grossRentalIncome: number,
  netRentalIncome: number,
  occupancyRate: number,
  acquiredAt: number,
  acquisitionDate: text,

  // Classification and structure
  /** Kind and uses follow the loan definitions, `propertyType` the loan fields: the lists differ. */
  type: v.optional(literals(...PROPERTY_TYPES)),
  propertyType: v.optional(vPropertyType),
  usageType: v.optional(literals(...PROPERTY_USAGE_TYPES)),
  currentUsageType: v.optional(literals(...PROPERTY_USAGE_TYPES)),
  numberOfUnits: number,
  accessoryDwellingUnitCount: number,
  attachmentType: v.optional(vAttachmentType),
  constructionMethodType: v.optional(vConstructionMethodType),
  manufacturedHomeWidthType: text,
  propertyEstateType: v.optional(vPropertyEstateType),
  groundLeaseExpirationDate: text,
  deedRestrictionTermMonthsCount: number,
  /** A year as text, as loan files write it. */
  yearBuilt: text,
  mixedUsage: flag,
  isPud: flag,
  inProject: flag,
  projectName: text,
  projectId: text,
  projectDesign: v.optional(vProjectDesignType),
  projectLegalStructureType: v.optional(vProjectLegalStructureType),
  condominiumProjectIdentifier: text,
  fnmCondominiumProjectIdentifier: text,
  existingCleanEnergyLien: flag,
  fhaSecondaryResidence: flag,
});
