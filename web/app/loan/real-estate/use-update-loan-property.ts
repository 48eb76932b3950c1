import { api } from "@velto/backend/convex/_generated/api";
import { useSave, useSaveField } from "@/lib/data/use-save";
import { patchProperty } from "@/lib/records/loan-file-records";
import { shownRecord } from "@/lib/records/shown-record";
import { updateLoanPropertyCaches } from "./property-caches";

/** Changes a property, with all that follows from it. */
export function useUpdateLoanProperty(
  failure = { title: "Couldn't Save Property", advice: "Try saving your change again." },
) {
  const options = {
    ...failure,
    show: updateLoanPropertyCaches,
    shown: ({ id }: { id: string }) => shownRecord(patchProperty, id),
  };
  return {
    updateProperty: useSaveField(api.loanProperties.update, options),
    /** For a form, which keeps also what a rule has refused: there it can be corrected. */
    sendProperty: useSave(api.loanProperties.update, options),
  };
}
