import { api } from "@velto/backend/convex/_generated/api";
import { toastManager } from "@velto/ui/components/toast";
import { useSave } from "@/lib/data/use-save";
import type { LeadSource } from "../lead-source-writes";
import { datesOf, rangeOf } from "./export-dates";
import { type ExportDates, returnLeadExport } from "./open-lead-export";
import { showNewExport } from "./show-new-export";

/** Starts an export. If it can't start, the form opens again with the same dates. */
export function useStartExport(source: LeadSource): (dates: ExportDates) => void {
  const create = useSave(api.leadExports.create, {
    show: (store, request) => showNewExport(store, source.slug, request),
    advice: "Choose the date range & try again.",
    onFailure: (description, request) => {
      const id = `lead-export ${source._id}`;
      const retry = () => {
        toastManager.close(id);
        returnLeadExport(source, datesOf(request));
      };
      toastManager.add({
        id,
        type: "error",
        title: "Couldn't Start Export",
        description,
        actionProps: { children: "Retry", onClick: retry },
      });
    },
  });
  return (dates) => void create({ ...rangeOf(dates), leadProviderId: source._id, orgId: source.orgId });
}
