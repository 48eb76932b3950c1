import { globalDialog, returnDialog } from "@/app/frame/dialogs/global-dialog";
import type { LoanDraft } from "@/app/pipeline/create/create-loan-form";
import { DialogLoading } from "@/app/frame/dialogs/dialog-loading";
import { dynamic } from "@/lib/navigation/dynamic";

const CreateLoanModal = dynamic(async () => (await import("@/app/pipeline/create/create-loan-modal")).CreateLoanModal, {
  loading: DialogLoading,
});

/** Opens the wizard for a new loan, or its last step with what an earlier attempt had typed. */
export function openCreateLoan(draft?: LoanDraft): void {
  const dialog = { title: "Create Loan", content: <CreateLoanModal draft={draft} /> };
  if (draft) returnDialog(dialog);
  else globalDialog.openWithPayload(dialog);
}
