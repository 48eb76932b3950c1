import { api } from "@velto/backend/convex/_generated/api";
import { useSaveField } from "@/lib/data/use-save";
import { patchPerson } from "@/lib/records/loan-file-records";
import { shownRecord } from "@/lib/records/shown-record";
import { updateLoanPersonCaches } from "./update-loan-person-caches";

const FAILURE = {
  title: "Unable to Save Borrower",
  advice: "Your change could not be saved. Try editing the field again.",
};

/** Changes a person on a loan, at once wherever the person is shown. */
export const useUpdateBorrower = (failure = FAILURE) =>
  useSaveField(api.loanPeople.update, {
    ...failure,
    show: updateLoanPersonCaches,
    shown: ({ personId }) => {
      const person = shownRecord(patchPerson, personId);
      return person && { ...person, ...person.declarations };
    },
  });
