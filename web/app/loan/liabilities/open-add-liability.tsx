import { DialogLoading } from "@/app/frame/dialogs/dialog-loading";
import { globalDialog, returnDialog } from "@/app/frame/dialogs/global-dialog";
import { dynamic } from "@/lib/navigation/dynamic";
import type { AddLiabilityModalProps } from "./add-liability-modal";

const AddLiabilityModal = dynamic(async () => (await import("./add-liability-modal")).AddLiabilityModal, {
  loading: DialogLoading,
  isSoon: true,
});

export function openAddLiability(props: AddLiabilityModalProps): void {
  const dialog = {
    title: "Add Liability",
    description: "Add a liability to this loan.",
    content: <AddLiabilityModal {...props} />,
  };
  if (props.error) returnDialog(dialog);
  else globalDialog.openWithPayload(dialog);
}
