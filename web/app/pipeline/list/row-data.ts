import type { LoanRow as ListedLoan } from "@/lib/records/loan-lists";

export type LoanRow = ListedLoan;
export type LeadSource = NonNullable<LoanRow["leadSource"]>;

/** Rows that only this page knows; the backend would refuse their ids. */
export const isPendingId = (id: string): boolean => id.startsWith("pending-");
