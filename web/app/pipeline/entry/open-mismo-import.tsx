import { globalDialog, returnDialog } from "@/app/frame/dialogs/global-dialog";
import { DialogLoading } from "@/app/frame/dialogs/dialog-loading";
import { dynamic } from "@/lib/navigation/dynamic";
import type { ImportMismo34ModalProps } from "@/app/pipeline/import/import-mismo-34-modal";

const ImportMismo34Modal = dynamic(
  async () => (await import("@/app/pipeline/import/import-mismo-34-modal")).ImportMismo34Modal,
  {
    loading: DialogLoading,
  },
);

/** Shows what a loan file holds before it becomes a loan, also for another try with the same lead source. */
export function openMismoImport(props: ImportMismo34ModalProps): void {
  const dialog = { title: "Import MISMO 3.4", size: "5xl" as const, content: <ImportMismo34Modal {...props} /> };
  if (props.initialLeadSourceId) returnDialog(dialog);
  else globalDialog.openWithPayload(dialog);
}
