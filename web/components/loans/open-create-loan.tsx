import { globalDialog } from "@/components/layout/global-dialog";
import type { LoanDraft } from "@/components/modals/create-loan/create-loan-form";
import { DialogLoading } from "@/components/modals/dialog-loading";
import { dynamic } from "@/lib/navigation/dynamic";

const CreateLoanModal = dynamic(
  async () => (await import("@/components/modals/create-loan/create-loan-modal")).CreateLoanModal,
  { loading: DialogLoading },
);

/** Opens the wizard for a new loan, or its last step with what an earlier attempt had typed. */
export function openCreateLoan(draft?: LoanDraft): void {
  globalDialog.openWithPayload({ title: "Create Loan", content: <CreateLoanModal draft={draft} /> });
}
