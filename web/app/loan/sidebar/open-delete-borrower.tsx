import { globalDialog } from "@/app/frame/dialogs/global-dialog";
import { DeleteBorrowerModal, type DeleteBorrowerProps } from "./delete-borrower-modal";

export function openDeleteBorrower(borrower: DeleteBorrowerProps): void {
  globalDialog.openWithPayload({
    title: "Delete Borrower",
    description: "Are you sure you want to delete this borrower?",
    content: <DeleteBorrowerModal {...borrower} />,
  });
}
