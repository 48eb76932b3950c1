import type { LoanRow as ListedLoan } from "@/lib/records/loan-lists";

export type LoanRow = ListedLoan;
export type LeadSource = NonNullable<LoanRow["leadSource"]>;
