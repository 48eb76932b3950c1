import { globalDialog, returnDialog } from "@/app/frame/dialogs/global-dialog";
import { DialogLoading } from "@/app/frame/dialogs/dialog-loading";
import { dynamic } from "@/lib/navigation/dynamic";
import type { AddLoanAssetModalProps } from "./add-loan-asset-modal";

const AddLoanAssetModal = dynamic(async () => (await import("./add-loan-asset-modal")).AddLoanAssetModal, {
  loading: DialogLoading,
  isSoon: true,
});

export function openAddAsset(props: AddLoanAssetModalProps): void {
  const dialog = {
    title: "Add Asset",
    description: "Add an asset to this loan.",
    content: <AddLoanAssetModal {...props} />,
  };
  if (props.error) returnDialog(dialog);
  else globalDialog.openWithPayload(dialog);
}
