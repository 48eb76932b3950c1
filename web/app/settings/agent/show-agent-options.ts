import { changeAgentOptions } from "@velto/ai/agent-options";
import { api } from "@velto/backend/convex/_generated/api";
import type { OptimisticLocalStore } from "convex/browser";
import type { FunctionArgs, FunctionReturnType } from "convex/server";

export type AgentOptions = NonNullable<FunctionReturnType<typeof api.agentOptions.getMine>>;
export type AgentOptionsUpdate = FunctionArgs<typeof api.agentOptions.update>["update"];

export function showAgentOptions(store: OptimisticLocalStore, { update }: { update: AgentOptionsUpdate }): void {
  const shown = store.getQuery(api.agentOptions.getMine, {});
  if (shown) store.setQuery(api.agentOptions.getMine, {}, changeAgentOptions(shown, update));
}
