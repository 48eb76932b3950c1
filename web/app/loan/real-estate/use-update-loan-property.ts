import { api } from "@velto/backend/convex/_generated/api";
import { useSaveField } from "@/lib/data/use-save";
import { patchProperty } from "@/lib/records/loan-file-records";
import { shownRecord } from "@/lib/records/shown-record";
import { updateLoanPropertyCaches } from "./property-caches";

/** Changes a property, with all that follows from it. */
export const useUpdateLoanProperty = (
  failure = { title: "Couldn't Save Property", advice: "Try saving your change again." },
) => ({
  updateProperty: useSaveField(api.loanProperties.update, {
    ...failure,
    show: updateLoanPropertyCaches,
    shown: ({ id }) => shownRecord(patchProperty, id),
  }),
});
