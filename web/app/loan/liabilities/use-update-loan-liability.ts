import { api } from "@velto/backend/convex/_generated/api";
import { useSave } from "@/lib/data/use-save";
import { updateLiabilityCaches } from "./liability-caches";

/** Changes a debt, and with it what closing takes. */
export const useUpdateLoanLiability = () => ({
  updateDebt: useSave(api.loanLiabilities.update, {
    title: "Couldn't Save Liability",
    advice: "Try saving your change again.",
    show: updateLiabilityCaches,
  }),
});
