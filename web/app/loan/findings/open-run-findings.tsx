import { DialogLoading } from "@/app/frame/dialogs/dialog-loading";
import { globalDialog, returnDialog } from "@/app/frame/dialogs/global-dialog";
import { dynamic } from "@/lib/navigation/dynamic";
import type { RunFindingsModalProps } from "./run-findings-modal";

const RunFindingsModal = dynamic(async () => (await import("./run-findings-modal")).RunFindingsModal, {
  loading: DialogLoading,
});

export function openRunFindings(props: RunFindingsModalProps): void {
  // Refused at once, it comes back while it is still closing: then it must not go on with its old state.
  const opening = crypto.randomUUID();
  const dialog = { title: "Run Findings", content: <RunFindingsModal key={opening} {...props} /> };
  if (props.initialError) returnDialog(dialog);
  else globalDialog.openWithPayload(dialog);
}
