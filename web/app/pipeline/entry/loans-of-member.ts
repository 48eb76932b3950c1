import { serializeMyLoansSearchParams } from "../list/search-params";

/** The company's loans that a member holds, also one who has left. */
export const loansOfMember = (membershipId: string): string =>
  serializeMyLoansSearchParams("/workspace/loans", {
    filters: [{ id: "officer", field: "assignedUserId", operator: "is_any_of", values: [membershipId] }],
  });
