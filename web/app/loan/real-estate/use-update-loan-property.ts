import { api } from "@velto/backend/convex/_generated/api";
import type { FunctionArgs } from "convex/server";
import { useSave, useSaveField } from "@/lib/data/use-save";
import { patchProperty } from "@/lib/records/loan-file-records";
import { shownRecord } from "@/lib/records/shown-record";
import { updateLoanPropertyCaches } from "./property-caches";
import { withFormerCounty } from "./with-former-county";

type PropertyEdit = FunctionArgs<typeof api.loanProperties.update>;

const shownProperty = (id: string) => shownRecord(patchProperty, id);

/** Wherever somebody corrects a slip in the place, the county is there again. */
function withCounty({ id, update }: PropertyEdit): PropertyEdit {
  const property = shownProperty(id);
  return { id, update: property ? withFormerCounty(property, update) : update };
}

/** Changes a property, with all that follows from it. */
export function useUpdateLoanProperty(
  failure = { title: "Couldn't Save Property", advice: "Try saving your change again." },
) {
  const options = {
    ...failure,
    show: updateLoanPropertyCaches,
    shown: ({ id }: { id: string }) => shownProperty(id),
  };
  const saveField = useSaveField(api.loanProperties.update, options);
  const save = useSave(api.loanProperties.update, options);
  return {
    updateProperty: (edit: PropertyEdit) => saveField(withCounty(edit)),
    /** For a form, which keeps also what a rule has refused: there it can be corrected. */
    sendProperty: (edit: PropertyEdit) => save(withCounty(edit)),
  };
}
