import { api } from "@velto/backend/convex/_generated/api";
import type { OptimisticLocalStore } from "convex/browser";

const REASON = "Stopped manually";

/** Shows a running run as stopped; other runs stay as they are. */
export function showStoppedRun(store: OptimisticLocalStore, runId: string): void {
  const finishedAt = Date.now();
  const stopped = { exitReason: REASON, finishedAt, status: "exited" as const };
  for (const { args, value } of store.getAllQueries(api.outboundSequences.listRuns))
    if (value?.page.some((run) => run.runId === runId && run.status === "running"))
      store.setQuery(api.outboundSequences.listRuns, args, {
        ...value,
        page: value.page.map((run) => (run.runId === runId ? { ...run, ...stopped } : run)),
      });
  for (const { args, value } of store.getAllQueries(api.outboundSequences.getRun))
    if (value?.runId === runId && value.status === "running")
      store.setQuery(api.outboundSequences.getRun, args, {
        ...value,
        ...stopped,
        steps: value.steps.map((step) => {
          if (step.kind === "waiting") return { ...step, kind: "notStarted" as const };
          if (step.kind !== "running") return step;
          return { ...step, kind: "failed" as const, completedAt: finishedAt, error: REASON };
        }),
      });
}
