import { api } from "@velto/backend/convex/_generated/api";
import { Alert, AlertActions, AlertDescription, AlertTitle } from "@velto/ui/components/alert";
import { Button } from "@velto/ui/components/button";
import { toastManager } from "@velto/ui/components/toast";
import { useMutation } from "convex/react";
import { useState } from "react";
import { optimistic } from "@/lib/data/optimistic";
import { failureSentence } from "@/lib/data/readable-error";
import type { LoanRun } from "./sequence-runs-panel";
import { showStoppedRun } from "@/app/sequences/entry/show-stopped-run";

interface CancelRunDialogProps {
  /** Open while there is one. */
  run: LoanRun | undefined;
  onClose: () => void;
}

export const cancelButtonId = (runId: string): string => `cancel-run-${runId}`;

/** The button goes with its run. */
const returnFocus = (runId = "") =>
  document.getElementById(cancelButtonId(runId)) ??
  document.querySelector<HTMLElement>("[aria-label='Toggle sequence runs']") ??
  true;

const RETRY = "Try canceling this run again.";
const showStopped = optimistic<{ runId: string }>((store, { runId }) => showStoppedRun(store, runId));

/** Stays open after a failure, for another try. */
export function CancelRunDialog({ run, onClose }: CancelRunDialogProps) {
  const stopRun = useMutation(api.outboundSequences.stopRun).withOptimisticUpdate(showStopped);
  const [isCanceling, setIsCanceling] = useState(false);
  // While the dialog fades out it still names the run.
  const [shown, setShown] = useState(run);
  if (run && run !== shown) setShown(run);

  const cancel = async () => {
    if (!run) return;
    setIsCanceling(true);
    try {
      await stopRun({ runId: run.runId });
      onClose();
      toastManager.add({ type: "success", title: "Sequence Run Canceled" });
    } catch (error) {
      const description = `${failureSentence(error, "")} ${RETRY}`.trim();
      toastManager.add({ type: "error", title: "Unable to Cancel Sequence Run", description });
    }
    setIsCanceling(false);
  };
  return (
    <Alert
      size="sm"
      noClose
      finalFocus={() => returnFocus(shown?.runId)}
      open={run !== undefined}
      onOpenChange={(open) => {
        if (!open && !isCanceling) onClose();
      }}
    >
      <AlertTitle>Cancel {shown?.sequenceName || "Sequence Run"}?</AlertTitle>
      <AlertDescription>
        Cancel this run to stop its remaining steps for this loan. You cannot undo this action.
      </AlertDescription>
      <AlertActions>
        <Button variant="destructive" loading={isCanceling} onClick={() => void cancel()}>
          Cancel Run
        </Button>
        <Button variant="outline" disabled={isCanceling} onClick={onClose}>
          Keep Running
        </Button>
      </AlertActions>
    </Alert>
  );
}
