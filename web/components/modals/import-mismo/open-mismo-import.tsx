import { globalDialog } from "@/components/layout/global-dialog";
import { DialogLoading } from "@/components/modals/dialog-loading";
import { dynamic } from "@/lib/navigation/dynamic";
import type { ImportMismo34ModalProps } from "./import-mismo-34-modal";

const ImportMismo34Modal = dynamic(async () => (await import("./import-mismo-34-modal")).ImportMismo34Modal, {
  loading: DialogLoading,
});

/** Shows what a loan file holds before it becomes a loan. */
export function openMismoImport(props: ImportMismo34ModalProps): void {
  globalDialog.openWithPayload({
    title: "Import MISMO 3.4",
    size: "5xl",
    content: <ImportMismo34Modal {...props} />,
  });
}
