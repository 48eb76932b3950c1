import { api } from "@velto/backend/convex/_generated/api";
import { useSaveField } from "@/lib/data/use-save";
import { shownRecord } from "@/lib/records/shown-record";
import { patchDebt, updateLiabilityCaches } from "./liability-caches";

/** Changes a debt, and with it what closing takes. */
export const useUpdateLoanLiability = () => ({
  updateDebt: useSaveField(api.loanLiabilities.update, {
    title: "Couldn't Save Liability",
    advice: "Try saving your change again.",
    show: updateLiabilityCaches,
    shown: ({ id }) => shownRecord(patchDebt, id),
  }),
});
