import { api } from "@velto/backend/convex/_generated/api";
import { useMutation } from "convex/react";
import type { OptimisticLocalStore } from "convex/browser";
import { optimistic } from "@/lib/data/optimistic";
import { usePlaceOrder } from "@/lib/data/use-place-order";
import { patchLoan } from "@/lib/records/patch-loan";

/** Shows at once that a loan's property taxes are being looked up. */
export function markLoanPropertyTaxPending(store: OptimisticLocalStore, { loanKey }: { loanKey: string }): void {
  const loan = store.getQuery(api.loanEscrow.get, { loanKey })?.loan;
  if (!loan) return;
  patchLoan(store, loan._id, {
    propertyTaxAutomation: {
      initialHousingCosts: loan.housingCosts ?? {},
      inputKey: loan.propertyTaxAutomation?.inputKey ?? "",
      requestId: "optimistic-property-tax",
      requestedAt: Date.now(),
      source: "manual",
      status: "pending",
    },
  });
}

const showPending = optimistic<{ loanKey: string }>(markLoanPropertyTaxPending);

/** Fails when the look-up can't be started; its result arrives on the loan. */
export function useRequestLoanPropertyTax(): (loan: { loanKey: string }) => Promise<unknown> {
  const request = useMutation(api.propertyTaxConvex.kickoffGetPropertyTax).withOptimisticUpdate(showPending);
  const place = usePlaceOrder();
  return async ({ loanKey }) => request({ loanKey, placedAt: await place() });
}
