import { DialogLoading } from "@/app/frame/dialogs/dialog-loading";
import { globalDialog, returnDialog } from "@/app/frame/dialogs/global-dialog";
import { dynamic } from "@/lib/navigation/dynamic";
import type { PullCreditModalProps } from "./pull-credit-modal";

const PullCreditModal = dynamic(async () => (await import("./pull-credit-modal")).PullCreditModal, {
  loading: DialogLoading,
});

export function openPullCredit(props: PullCreditModalProps): void {
  // Refused at once, it comes back while it is still closing: then it must not go on with its old state.
  const opening = crypto.randomUUID();
  const dialog = { title: "Pull Credit", content: <PullCreditModal key={opening} {...props} /> };
  if (props.initialError) returnDialog(dialog);
  else globalDialog.openWithPayload(dialog);
}
