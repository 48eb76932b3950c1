import { serializeMyLoansSearchParams } from "../list/search-params";

/** The address of a member's loans in the company's list, also for members who have left. */
export const loansOfMember = (membershipId: string): string =>
  serializeMyLoansSearchParams("/workspace/loans", {
    filters: [{ id: "officer", field: "assignedUserId", operator: "is_any_of", values: [membershipId] }],
  });
