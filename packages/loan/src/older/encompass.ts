import { LOAN_PURPOSE_TYPES, UNIT_TYPES } from "@velto/definitions/loan-definitions";
import { v } from "convex/values";
import { literals } from "convex-helpers/validators";
import { vBorrowerType, vMaritalStatus, vResidencyBasisType } from "../vocabulary/loan-fields";
import { mismo } from "../vocabulary/mismo";

// The records exchanged with a connected Encompass system. Their field names are that side's data points, not those
// of the tables here. Nothing reads them yet: loans travel as files of the industry's own form.

const text = v.optional(v.string());

/** Loan purposes as the loan origination system names them. */
export const vLoanPurposeType = literals(...LOAN_PURPOSE_TYPES);

export const vEncompassResidence = v.object({
  addressLineText: text,
  addressUnitDesignatorType: v.optional(literals(...UNIT_TYPES)),
  addressUnitIdentifier: text,
  city: text,
  postalCode: text,
  residencyBasisType: v.optional(vResidencyBasisType),
  residencyDurationMonthsCount: v.optional(v.number()),
  residencyType: v.optional(mismo.BorrowerResidencyBase),
  state: text,
});

export const vEncompassBorrower = v.object({
  activeDuty: v.optional(v.boolean()),
  annualIncome: v.optional(v.number()),
  applicationTakenMethodType: v.optional(literals("FaceToFace", "Internet", "Mail", "Telephone")),
  authorizedCreditReportDate: text,
  authorizedCreditReportIndicator: v.optional(v.boolean()),
  birthDate: v.string(),
  borrowerType: vBorrowerType,
  dependentCount: v.optional(v.number()),
  dependentsAgesDescription: text,
  emailAddressText: text,
  firstName: v.string(),
  lastName: v.string(),
  maritalStatusType: v.optional(vMaritalStatus),
  middleName: text,
  mobilePhone: text,
  residences: v.array(vEncompassResidence),
  taxIdentificationIdentifier: text,
});

export const vEncompassProperty = v.object({
  addressLineText: text,
  addressUnitDesignatorType: v.optional(literals(...UNIT_TYPES)),
  addressUnitIdentifier: text,
  city: text,
  loanPurposeType: vLoanPurposeType,
  loanPurposeTypeUrla: literals("Purchase", "Refinance", "Other"),
  postalCode: text,
  propertyOriginalCostAmount: v.optional(v.number()),
  state: text,
  streetAddress: text,
  /** The year as text. */
  structureBuiltYear: text,
});
