import { api } from "@velto/backend/convex/_generated/api";
import { useSave } from "@/lib/data/use-save";
import { updateLoanPropertyCaches } from "./property-caches";

/** Changes a property, with all that follows from it. */
export const useUpdateLoanProperty = (
  failure = { title: "Couldn't Save Property", advice: "Try saving your change again." },
) => ({
  updateProperty: useSave(api.loanProperties.update, { ...failure, show: updateLoanPropertyCaches }),
});
