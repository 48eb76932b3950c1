import { DialogLoading } from "@/app/frame/dialogs/dialog-loading";
import { globalDialog, returnDialog } from "@/app/frame/dialogs/global-dialog";
import { dynamic } from "@/lib/navigation/dynamic";
import type { LeadSource } from "../lead-source-writes";

const LeadExportForm = dynamic(async () => (await import("./lead-export-form")).LeadExportForm, {
  loading: DialogLoading,
});

/** Calendar dates in the member's time zone, as YYYY-MM-DD. */
export interface ExportDates {
  startDate: string;
  endDate: string;
}

const dialogOf = (leadProvider: LeadSource, initialDates?: ExportDates) => ({
  title: "Export Leads",
  content: (
    <LeadExportForm leadProvider={leadProvider} initialDates={initialDates} onDone={() => globalDialog.close()} />
  ),
});

export const openLeadExport = (source: LeadSource, { description }: { description: string }) =>
  globalDialog.openWithPayload({ ...dialogOf(source), description });

/** Opens the form again with the dates of an export that couldn't start. */
export const returnLeadExport = (source: LeadSource, dates: ExportDates) => returnDialog(dialogOf(source, dates));
