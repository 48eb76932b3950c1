import { defineTable } from "convex/server";
import { v } from "convex/values";
import { Borrowers } from "@velto/loan/older/borrowers";
import { LoanOperationEvents } from "@velto/loan/older/loan-operation-events";
import { LoanSetups } from "@velto/loan/older/loan-setups";
import { Properties } from "@velto/loan/older/properties";
import { vLoanQualificationEvidence } from "@velto/loan/older/advanced-loan";
import { vLoanId, vOrgId } from "./shared";

/**
 * The older application model. Validators, the loan predicates and notification payloads are built on these tables; only
 * `applications` and `conditionWorkItems` hold rows, one for each loan that a notification has to name.
 */
export const olderTables = {
  applications: defineTable({ orgId: vOrgId, loanId: v.optional(vLoanId) }).index("by_loanId", ["loanId"]),
  borrowers: Borrowers.table,
  loanSetups: LoanSetups.table,
  properties: Properties.table,
  loanOperationEvents: LoanOperationEvents.table,
  loanQualificationEvidence: defineTable({ orgId: vOrgId, evidence: vLoanQualificationEvidence }),
  productSelections: defineTable({ orgId: vOrgId, selection: v.any() }),
};
