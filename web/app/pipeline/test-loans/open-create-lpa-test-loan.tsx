import { DialogLoading } from "@/app/frame/dialogs/dialog-loading";
import { globalDialog } from "@/app/frame/dialogs/global-dialog";
import { dynamic } from "@/lib/navigation/dynamic";
import type { CreateLpaTestLoanModalProps } from "./create-lpa-test-loan-modal";

const CreateLpaTestLoanModal = dynamic(
  async () => (await import("./create-lpa-test-loan-modal")).CreateLpaTestLoanModal,
  { loading: DialogLoading },
);

export const openCreateLpaTestLoan = (props: CreateLpaTestLoanModalProps) =>
  globalDialog.openWithPayload({
    title: "Create LPA Test Loan",
    size: "sm",
    content: <CreateLpaTestLoanModal {...props} />,
  });
