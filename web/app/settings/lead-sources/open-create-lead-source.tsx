import type { AppColor } from "@velto/utils/app-color";
import { DialogLoading } from "@/app/frame/dialogs/dialog-loading";
import { globalDialog, returnDialog } from "@/app/frame/dialogs/global-dialog";
import { dynamic } from "@/lib/navigation/dynamic";

const CreateLeadSourceForm = dynamic(async () => (await import("./create-lead-source-form")).CreateLeadSourceForm, {
  loading: DialogLoading,
});

export type LeadSourceMode = "preset" | "custom";

export interface LeadSourceValues {
  mode: LeadSourceMode;
  /** As typed. */
  name: string;
  slug: string;
  color: AppColor;
}

const dialogOf = (values?: LeadSourceValues) => ({
  title: "Create Lead Source",
  content: (
    <CreateLeadSourceForm initialValues={values} initialMode={values?.mode} onDone={() => globalDialog.close()} />
  ),
});

export const openCreateLeadSource = () => globalDialog.openWithPayload(dialogOf());
export const returnCreateLeadSource = (values: LeadSourceValues) => returnDialog(dialogOf(values));
