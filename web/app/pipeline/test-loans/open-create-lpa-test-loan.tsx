import { DialogLoading } from "@/app/frame/dialogs/dialog-loading";
import { globalDialog, returnDialog } from "@/app/frame/dialogs/global-dialog";
import { dynamic } from "@/lib/navigation/dynamic";
import type { CreateLpaTestLoanModalProps } from "./create-lpa-test-loan-modal";

const CreateLpaTestLoanModal = dynamic(
  async () => (await import("./create-lpa-test-loan-modal")).CreateLpaTestLoanModal,
  { loading: DialogLoading },
);

/** Opens the choice of test cases, or the refused one again. */
export function openCreateLpaTestLoan(props: CreateLpaTestLoanModalProps): void {
  const dialog = {
    title: "Create LPA Test Loan",
    size: "sm" as const,
    content: <CreateLpaTestLoanModal {...props} />,
  };
  if (props.initialCase) returnDialog(dialog);
  else globalDialog.openWithPayload(dialog);
}
