import { api } from "@velto/backend/convex/_generated/api";
import { toastManager } from "@velto/ui/components/toast";
import { useMutation } from "convex/react";
import type { FunctionArgs } from "convex/server";
import { optimistic } from "@/lib/data/optimistic";
import { updateLoanPersonCaches } from "./update-loan-person-caches";

type PersonEdit = FunctionArgs<typeof api.loanPeople.update>;

const showAtOnce = optimistic<PersonEdit>((store, edit) => updateLoanPersonCaches(store, edit));

/** Changes somebody on a loan; all that shows the person follows at once. */
export function useUpdateBorrower() {
  const updateBorrower = useMutation(api.loanPeople.update).withOptimisticUpdate(showAtOnce);
  return {
    updateBorrower,
    /** Tells whether the change was stored, and says so when it was refused. Never throws. */
    tryUpdateBorrower: async (edit: PersonEdit): Promise<boolean> => {
      try {
        await updateBorrower(edit);
        return true;
      } catch {
        toastManager.add({
          // One notice for a burst of letters.
          id: `person ${edit.personId}`,
          type: "error",
          title: "Unable to Save Borrower",
          description: "Your change could not be saved. Try editing the field again.",
        });
        return false;
      }
    },
  };
}
