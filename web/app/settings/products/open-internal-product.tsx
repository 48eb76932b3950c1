import { DialogLoading } from "@/app/frame/dialogs/dialog-loading";
import { globalDialog } from "@/app/frame/dialogs/global-dialog";
import { dynamic } from "@/lib/navigation/dynamic";
import type { InternalProductRow } from "./product-writes";

const CreateInternalProductModal = dynamic(
  async () => (await import("./create-internal-product-modal")).CreateInternalProductModal,
  { loading: DialogLoading },
);

export const openNewInternalProduct = () =>
  globalDialog.openWithPayload({
    title: "Create Product",
    description: "Name the internal product & choose which investor products to include.",
    content: <CreateInternalProductModal />,
  });

export const openInternalProduct = (product: InternalProductRow) =>
  globalDialog.openWithPayload({
    title: "Edit Product",
    description: "Update the internal product name & included investor products.",
    content: <CreateInternalProductModal product={product} />,
  });
