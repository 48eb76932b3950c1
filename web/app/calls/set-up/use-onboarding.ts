import { api } from "@velto/backend/convex/_generated/api";
import { useMutation } from "convex/react";
import type { FunctionArgs } from "convex/server";
import { useState } from "react";
import { optimistic } from "@/lib/data/optimistic";
import { failureSentence } from "@/lib/data/readable-error";

type Submit = FunctionArgs<typeof api.onboardTelephony.submitInput>;
export type OnboardingInput = Submit["input"];

/** An answered request goes at once; a corrected run is under way again. */
const showAnswer = optimistic<Submit>((store, { telephonyConfigId, workflowId, eventName }) => {
  const ids = { telephonyConfigId, workflowId };
  const run = store.getQuery(api.onboardTelephony.getWorkflowStatus, ids);
  if (run?.pendingInput?.eventName !== eventName) return;
  const status = run.pendingInput.correction ? ("inProgress" as const) : run.status;
  store.setQuery(api.onboardTelephony.getWorkflowStatus, ids, { ...run, status, pendingInput: null });
});

export const useSubmitInput = () => useMutation(api.onboardTelephony.submitInput).withOptimisticUpdate(showAnswer);

/** Runs one action at a time and keeps the sentence of the last failure. */
export function useOneAction() {
  const [pending, setPending] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const run = async (action: () => Promise<unknown>, otherwise: string, isAlwaysSaid = false): Promise<void> => {
    setError(null);
    setPending(true);
    try {
      await action();
    } catch (failure) {
      setError(isAlwaysSaid ? otherwise : failureSentence(failure, otherwise));
    }
    setPending(false);
  };
  return { pending, error, setError, run };
}
