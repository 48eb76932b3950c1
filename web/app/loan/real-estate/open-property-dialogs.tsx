import { DialogLoading } from "@/app/frame/dialogs/dialog-loading";
import { globalDialog, returnDialog } from "@/app/frame/dialogs/global-dialog";
import { dynamic } from "@/lib/navigation/dynamic";
import type { AddPropertyModalProps } from "./add-property-modal";

const AddPropertyModal = dynamic(async () => (await import("./add-property-modal")).AddPropertyModal, {
  loading: DialogLoading,
  isSoon: true,
});

export function openAddProperty(props: AddPropertyModalProps): void {
  const dialog = {
    title: "Add Property",
    description: "Add a property to this loan.",
    content: <AddPropertyModal {...props} />,
  };
  if (props.error) returnDialog(dialog);
  else globalDialog.openWithPayload(dialog);
}
