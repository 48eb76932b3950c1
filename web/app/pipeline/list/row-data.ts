import type { api } from "@velto/backend/convex/_generated/api";
import type { FunctionReturnType } from "convex/server";

type ListedLoan = FunctionReturnType<typeof api.loans.list>["page"][number];

/** One loan of a list. A loan that is still being created has no identifier yet, and so no page. */
export type LoanRow = Omit<ListedLoan, "identifier"> & { identifier?: string };

export type LoanOfficer = NonNullable<LoanRow["assignedLoanOfficer"]>;
export type LeadSource = NonNullable<LoanRow["leadSource"]>;

/** Rows that only this page knows; the backend would refuse their ids. */
export const isPendingId = (id: string): boolean => id.startsWith("pending-");
