import { v } from "convex/values";
import { Table } from "convex-helpers/server";
import { literals } from "convex-helpers/validators";
import {
  LOAN_OPERATION_RESOURCE_TYPES,
  vLoanOperationAction,
  vLoanOperationDomain,
  vLoanOperationFailureCode,
  vLoanOperationOutcome,
} from "./loan-operations";

/** The audit trail of automated work on a loan application. */
export const LoanOperationEvents = Table("loanOperationEvents", {
  orgId: v.id("organizations"),
  appId: v.id("applications"),
  domain: vLoanOperationDomain,
  action: vLoanOperationAction,
  outcome: vLoanOperationOutcome,
  actor: v.union(
    v.object({ type: v.literal("system") }),
    v.object({ type: v.literal("member"), membershipId: v.id("organizationMemberships") }),
    v.object({ type: v.literal("borrower"), borrowerId: v.id("borrowers") }),
  ),
  /** The record that the event concerns, of whatever table: its id is kept as text. */
  resource: v.object({ type: literals(...LOAN_OPERATION_RESOURCE_TYPES), id: v.string() }),
  eventKey: v.string(),
  message: v.string(),
  occurredAt: v.number(),
  failureCode: v.optional(vLoanOperationFailureCode),
  retryable: v.optional(v.boolean()),
  details: v.optional(v.record(v.string(), v.union(v.string(), v.number(), v.boolean()))),
  alertedAt: v.optional(v.number()),
});
