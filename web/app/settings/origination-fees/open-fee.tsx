import { DialogLoading } from "@/app/frame/dialogs/dialog-loading";
import { globalDialog } from "@/app/frame/dialogs/global-dialog";
import { dynamic } from "@/lib/navigation/dynamic";
import type { OriginationFee } from "./fee-writes";

const OriginationFeeModal = dynamic(async () => (await import("./fee-form")).OriginationFeeModal, {
  loading: DialogLoading,
});

/** The form of a fee, or of a new one. */
export const openFee = (title: string, fee?: OriginationFee) =>
  globalDialog.openWithPayload({ title, size: "3xl", content: <OriginationFeeModal fee={fee} /> });
