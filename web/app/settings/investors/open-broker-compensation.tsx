import { DialogLoading } from "@/app/frame/dialogs/dialog-loading";
import { globalDialog } from "@/app/frame/dialogs/global-dialog";
import { dynamic } from "@/lib/navigation/dynamic";
import type { CreateBrokerCompensationModalProps } from "./create-broker-compensation-modal";

const CreateBrokerCompensationModal = dynamic(
  async () => (await import("./create-broker-compensation-modal")).CreateBrokerCompensationModal,
  { loading: DialogLoading },
);

export const openBrokerCompensation = (props: CreateBrokerCompensationModalProps) =>
  globalDialog.openWithPayload({
    title: props.agreement ? "Edit Compensation Agreement" : "New Compensation Agreement",
    size: "lg",
    content: <CreateBrokerCompensationModal {...props} />,
  });
