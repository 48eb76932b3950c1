import { api } from "@velto/backend/convex/_generated/api";
import { Alert, AlertActions, AlertClose, AlertDescription, AlertTitle } from "@velto/ui/components/alert";
import { Button } from "@velto/ui/components/button";
import { useState } from "react";
import { useSave } from "@/lib/data/use-save";
import { showStoppedRun } from "../entry/show-stopped-run";

/** Only a running run can be stopped. */
export function StopRunDialog({ runId, status }: { runId: string; status: string }) {
  const [isAsking, setIsAsking] = useState(false);
  const [error, setError] = useState<string>();
  const stop = useSave(api.outboundSequences.stopRun, {
    show: (store) => showStoppedRun(store, runId),
    onFailure: setError,
    advice: "Couldn't stop run. Try again.",
  });
  return (
    <>
      {error && (
        <p role="alert" className="text-xs text-destructive-foreground">
          {error}
        </p>
      )}
      {status === "running" && (
        <Button variant="outline" size="sm" onClick={() => setIsAsking(true)}>
          Stop Run
        </Button>
      )}
      <Alert size="sm" open={isAsking} onOpenChange={setIsAsking}>
        <AlertTitle>Stop Run?</AlertTitle>
        <AlertDescription>Already-started calls and messages can finish.</AlertDescription>
        <AlertActions>
          <Button
            variant="destructive"
            onClick={() => {
              setError(undefined);
              setIsAsking(false);
              void stop({ runId });
            }}
          >
            Stop Run
          </Button>
          <AlertClose render={<Button variant="outline" />}>Cancel</AlertClose>
        </AlertActions>
      </Alert>
    </>
  );
}
