import { defineTable } from "convex/server";
import { v } from "convex/values";
import { Borrowers } from "../../tables/borrowers";
import { LoanOperationEvents } from "../../tables/loan-operation-events";
import { LoanSetups } from "../../tables/loan-setups";
import { Properties } from "../../tables/properties";
import { vLoanQualificationEvidence } from "../../validators/advanced-loan";
import { vLoanId, vOrgId } from "./shared";

/**
 * The older application model. Validators, the loan predicates and notification payloads are built on these tables; only
 * `applications` and `conditionWorkItems` hold rows, one for each loan that a notification has to name.
 */
export const applicationTables = {
  applications: defineTable({ orgId: vOrgId, loanId: v.optional(vLoanId) }).index("by_loanId", ["loanId"]),
  borrowers: Borrowers.table,
  loanSetups: LoanSetups.table,
  properties: Properties.table,
  loanOperationEvents: LoanOperationEvents.table,
  loanQualificationEvidence: defineTable({ orgId: vOrgId, evidence: vLoanQualificationEvidence }),
  productSelections: defineTable({ orgId: vOrgId, selection: v.any() }),
};
