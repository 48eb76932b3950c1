import { DialogLoading } from "@/app/frame/dialogs/dialog-loading";
import { globalDialog } from "@/app/frame/dialogs/global-dialog";
import { dynamic } from "@/lib/navigation/dynamic";

const EncompassImportModal = dynamic(
  async () => (await import("@/app/pipeline/import/encompass-import-modal")).EncompassImportModal,
  { loading: DialogLoading },
);

export const openEncompassImport = (): void =>
  globalDialog.openWithPayload({ title: "Import from Encompass", size: "md", content: <EncompassImportModal /> });
