import { formatPhone } from "@velto/utils/phone";
import { DialogLoading } from "@/app/frame/dialogs/dialog-loading";
import { globalDialog } from "@/app/frame/dialogs/global-dialog";
import { dynamic } from "@/lib/navigation/dynamic";
import type { NumberPool, TelephonyNumber } from "./number-caches";
import type { PurchaseRequest } from "./use-purchases";

const PurchaseNumberPanel = dynamic(async () => (await import("./purchase-number-panel")).PurchaseNumberPanel, {
  loading: DialogLoading,
});
const AssignmentPanel = dynamic(async () => (await import("./assignment-panel")).AssignmentPanel, {
  loading: DialogLoading,
});

export const openPurchaseNumber = (type: NumberPool, onPurchase: (request: PurchaseRequest) => void) =>
  globalDialog.openWithPayload({
    title: type === "personal" ? "Add Assigned Number" : "Add System Number",
    size: "lg",
    content: <PurchaseNumberPanel type={type} onPurchase={onPurchase} />,
  });

export const openAssignment = (number: TelephonyNumber) =>
  globalDialog.openWithPayload({
    title: formatPhone(number.number),
    size: "md",
    content: <AssignmentPanel number={number} />,
  });
