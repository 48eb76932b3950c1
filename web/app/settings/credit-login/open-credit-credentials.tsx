import { DialogLoading } from "@/app/frame/dialogs/dialog-loading";
import { globalDialog } from "@/app/frame/dialogs/global-dialog";
import { dynamic } from "@/lib/navigation/dynamic";
import type { CreditCredentialsModalProps } from "./credit-credentials-modal";

const CreditCredentialsModal = dynamic(
  async () => (await import("./credit-credentials-modal")).CreditCredentialsModal,
  { loading: DialogLoading },
);

interface CreditCredentialsDialog extends CreditCredentialsModalProps {
  title: string;
  description?: string;
}

export const openCreditCredentials = ({ title, description, ...login }: CreditCredentialsDialog) =>
  globalDialog.openWithPayload({ title, description, size: "md", content: <CreditCredentialsModal {...login} /> });
