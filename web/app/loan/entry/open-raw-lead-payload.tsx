import { DialogLoading } from "@/app/frame/dialogs/dialog-loading";
import { globalDialog } from "@/app/frame/dialogs/global-dialog";
import { dynamic } from "@/lib/navigation/dynamic";

const RawLeadPayload = dynamic(() => import("../crumbs/raw-lead-payload").then((module) => module.RawLeadPayload), {
  loading: DialogLoading,
});

export const openRawLeadPayload = (payload: string): void =>
  globalDialog.openWithPayload({ title: "Raw Lead Payload", content: <RawLeadPayload payload={payload} /> });
