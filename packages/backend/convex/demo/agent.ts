import type { MutationCtx } from "../_generated/server";
import { agentOptionsOf } from "../lib/organization/agentOptions";
import type { Demo } from "./steps";

/** The agent is on. Of two providers one is approved: the one that answers in the sandbox. */
export async function approveModels(ctx: MutationCtx, { orgId }: Demo): Promise<void> {
  if (await agentOptionsOf(ctx, orgId)) return;
  await ctx.db.insert("agentOptions", {
    orgId,
    enabled: true,
    zeroDataRetentionEnabled: true,
    providerAllowlistEnabled: true,
    modelAllowlistEnabled: true,
    defaultReasoningLevel: "medium",
    maxReasoningLevel: "xhigh",
    providerConfig: {
      velto: { enabled: true, models: { rules: true } },
      "lantern-cloud": { enabled: false, models: { "lantern-large": true, "lantern-small": false } },
    },
  });
}
