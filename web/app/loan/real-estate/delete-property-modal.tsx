import { api } from "@velto/backend/convex/_generated/api";
import type { Id } from "@velto/backend/convex/_generated/dataModel";
import { Button } from "@velto/ui/components/button";
import { DialogBody, DialogFooter } from "@velto/ui/components/dialog";
import { globalDialog } from "@/app/frame/dialogs/global-dialog";
import { useSave } from "@/lib/data/use-save";
import { showPropertyRemoval } from "./property-caches";

export interface DeletePropertyModalProps {
  propertyId: Id<"loanProperties">;
  /** Selects another property, or none. */
  onPick: (id: string | null) => void;
}

export function DeletePropertyModal({ propertyId, onPick }: DeletePropertyModalProps) {
  const remove = useSave(api.loanProperties.remove, {
    title: "Could not delete property",
    advice: "Try again.",
    show: (store, { id }) => showPropertyRemoval(store, id),
  });
  return (
    <>
      <DialogBody>This action cannot be undone.</DialogBody>
      <DialogFooter>
        <Button variant="ghost" onClick={() => globalDialog.close()}>
          Cancel
        </Button>
        <Button
          variant="destructive"
          onClick={() => {
            onPick(null);
            globalDialog.close();
            void remove({ id: propertyId }).then((removed) => {
              if (removed === undefined) onPick(propertyId);
            });
          }}
        >
          Delete
        </Button>
      </DialogFooter>
    </>
  );
}
