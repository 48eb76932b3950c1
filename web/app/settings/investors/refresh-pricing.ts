import { api } from "@velto/backend/convex/_generated/api";
import { toastManager } from "@velto/ui/components/toast";
import { localFormat } from "@velto/utils/local-format";
import type { FunctionReturnType } from "convex/server";
import { followQuery } from "@/lib/data/follow-query";

const moment = localFormat({ dateStyle: "medium", timeStyle: "short" });

/**
 * Investors publish the next day's rate sheet in the evening: until it takes effect, loans are priced by the previous
 * one.
 */
const successOf = (startsAt: number | undefined) =>
  startsAt === undefined
    ? { title: "Pricing Refreshed" }
    : { title: "Next Rate Sheet Received", description: `Its prices apply from ${moment.format(startsAt)}.` };

/** Reports the progress of a rate sheet's download until it has ended, even if the member has left the page. */
export function followRateSheetFetch(workflowId: string): void {
  toastManager.add({ id: workflowId, title: "Refreshing Pricing", timeout: 0 });
  const onFailure = () => toastManager.close(workflowId);
  const tell = (fetch: FunctionReturnType<typeof api.rateSheetFetching.getWorkflowStatus>) => {
    if (fetch?.status === "running") return false;
    if (!fetch) onFailure();
    else
      toastManager.add(
        fetch.status === "done"
          ? { id: workflowId, type: "success", ...successOf(fetch.startsAt) }
          : { id: workflowId, type: "error", title: "Couldn't Refresh Pricing", description: fetch.error },
      );
    return true;
  };
  followQuery(api.rateSheetFetching.getWorkflowStatus, { workflowId }, { tell, onFailure });
}
