import { DialogLoading } from "@/app/frame/dialogs/dialog-loading";
import { globalDialog } from "@/app/frame/dialogs/global-dialog";
import { dynamic } from "@/lib/navigation/dynamic";

const DecQuestionsModal = dynamic(
  () => import("../declarations/dec-questions-modal").then((module) => module.DecQuestionsModal),
  { loading: DialogLoading },
);

interface DeclarationsProps {
  loanKey: string;
  isPurchase: boolean;
}

export function openDeclarations(loan: DeclarationsProps): void {
  globalDialog.openWithPayload({
    title: "Borrower Declarations",
    size: "5xl",
    content: <DecQuestionsModal {...loan} />,
  });
}
