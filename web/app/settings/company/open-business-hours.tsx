import { DialogLoading } from "@/app/frame/dialogs/dialog-loading";
import { globalDialog } from "@/app/frame/dialogs/global-dialog";
import { dynamic } from "@/lib/navigation/dynamic";

const BusinessHoursModal = dynamic(async () => (await import("./business-hours-modal")).BusinessHoursModal, {
  loading: DialogLoading,
});

export const openBusinessHours = () =>
  globalDialog.openWithPayload({ title: "Update Business Hours", size: "2xl", content: <BusinessHoursModal /> });
