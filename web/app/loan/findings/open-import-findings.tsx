import { DialogLoading } from "@/app/frame/dialogs/dialog-loading";
import { globalDialog } from "@/app/frame/dialogs/global-dialog";
import { dynamic } from "@/lib/navigation/dynamic";

const ImportFindingsModal = dynamic(async () => (await import("./import-findings-modal")).ImportFindingsModal, {
  loading: DialogLoading,
});

export const openImportFindings = (loanKey: string): void =>
  globalDialog.openWithPayload({ title: "Import Findings", content: <ImportFindingsModal loanKey={loanKey} /> });
