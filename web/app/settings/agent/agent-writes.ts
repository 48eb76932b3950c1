import { api } from "@velto/backend/convex/_generated/api";
import { useMutation } from "convex/react";
import type { FunctionArgs } from "convex/server";
import { optimistic } from "@/lib/data/optimistic";
import { cachedResult } from "@/lib/data/query-client";
import { useSave } from "@/lib/data/use-save";
import { type AgentOptions, type AgentOptionsUpdate, showAgentOptions } from "./show-agent-options";

/** Only what changed is sent, so that two administrators don't undo each other's choices. */
export function useUpdateAgentOptions(): (update: AgentOptionsUpdate) => void {
  const save = useSave(api.agentOptions.update, {
    title: "Couldn't Save Agent Settings",
    advice: "Try changing the setting again.",
    shown: () => cachedResult(api.agentOptions.getMine, {}),
    show: showAgentOptions,
  });
  return (update) => void save({ update });
}

const FIRST_OPTIONS: FunctionArgs<typeof api.agentOptions.create> = {
  enabled: false,
  defaultReasoningLevel: "medium",
  maxReasoningLevel: "xhigh",
  modelAllowlistEnabled: true,
  providerAllowlistEnabled: false,
  providerConfig: {},
  zeroDataRetentionEnabled: true,
};

const showFirstOptions = optimistic<typeof FIRST_OPTIONS>((store, options, pendingId) => {
  if (store.getQuery(api.agentOptions.getMine, {})) return;
  store.setQuery(
    api.agentOptions.getMine,
    {},
    {
      ...options,
      _id: pendingId.replace("pending-", "") as AgentOptions["_id"],
      _creationTime: Date.now(),
      orgId: "" as AgentOptions["orgId"],
    },
  );
});

/** Gives an organisation its first options. */
export function useCreateAgentOptions(): () => Promise<void> {
  const create = useMutation(api.agentOptions.create).withOptimisticUpdate(showFirstOptions);
  return async () => {
    await create({ ...FIRST_OPTIONS });
  };
}
