import { api } from "@velto/backend/convex/_generated/api";
import type { BusinessDetails } from "@velto/definitions/business-details";
import { useMutation } from "convex/react";
import type { FunctionArgs } from "convex/server";
import { useState } from "react";
import { optimistic } from "@/lib/data/optimistic";
import { failureSentence } from "@/lib/data/readable-error";
import { changesOf, editedBusiness } from "./business-texts";

type Submit = FunctionArgs<typeof api.onboardTelephony.submitInput>;
export type OnboardingInput = Submit["input"];

/** An answered request disappears at once, and a corrected run shows as under way again. */
const showAnswer = optimistic<Submit>((store, { telephonyConfigId, workflowId, eventName }) => {
  const ids = { telephonyConfigId, workflowId };
  const run = store.getQuery(api.onboardTelephony.getWorkflowStatus, ids);
  if (run?.pendingInput?.eventName !== eventName) return;
  const status = run.pendingInput.correction ? ("inProgress" as const) : run.status;
  store.setQuery(api.onboardTelephony.getWorkflowStatus, ids, { ...run, status, pendingInput: null });
});

export const useSubmitInput = () => useMutation(api.onboardTelephony.submitInput).withOptimisticUpdate(showAnswer);

/** Kept by set-up while the program runs, and never stored, because the company's tax number is part of it. */
const unsent = new Map<string, Partial<BusinessDetails>>();

/**
 * The stored details, with what the member has typed and not sent yet, which stays when they leave the page to look
 * something up. All other fields follow the colleagues who work on the same set-up.
 */
export function useTypedBusiness(workflowId: string, stored: BusinessDetails) {
  const [typed, setTyped] = useState(unsent.get(workflowId));
  const business = { ...editedBusiness(stored), ...typed };
  const keep = (next: Partial<BusinessDetails>) => {
    unsent.set(workflowId, next);
    setTyped(next);
  };
  return {
    business,
    change: (next: BusinessDetails) => keep({ ...unsent.get(workflowId), ...changesOf(business, next) }),
    forget: () => keep({}),
  };
}

/** What went wrong. Each failure is an object of its own, even with the same words. */
export interface Failure {
  sentence: string;
}

/** Runs one action at a time and keeps the last failure. */
export function useOneAction() {
  const [pending, setPending] = useState(false);
  const [failure, setFailure] = useState<Failure | null>(null);
  const run = async (action: () => Promise<unknown>, otherwise: string, isAlwaysSaid = false): Promise<void> => {
    setFailure(null);
    setPending(true);
    try {
      await action();
    } catch (error) {
      setFailure({ sentence: isAlwaysSaid ? otherwise : failureSentence(error, otherwise) });
    }
    setPending(false);
  };
  return { pending, failure, setFailure, run };
}
