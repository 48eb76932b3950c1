import { api } from "@velto/backend/convex/_generated/api";
import { useMutation } from "convex/react";
import type { FunctionArgs } from "convex/server";
import { optimistic } from "@/lib/data/optimistic";
import { patchLoan } from "@/lib/records/patch-loan";

const reassignCachedLoans = optimistic<FunctionArgs<typeof api.loans.reassign>>((store, { loanIds, toMembershipId }) =>
  patchLoan(store, loanIds, { assignedLoanOfficerId: toMembershipId }),
);

/** Hands loans to another member; every list and total shows it before the backend has answered. */
export const useReassignLoans = () => useMutation(api.loans.reassign).withOptimisticUpdate(reassignCachedLoans);
