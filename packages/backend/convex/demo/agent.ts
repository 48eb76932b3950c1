import type { MutationCtx } from "../_generated/server";
import { agentOptionsOf } from "../lib/organization/agentOptions";
import { NO_AUTOMATION, storedAutomation } from "../lib/organization/automation";
import type { Demo } from "./people";

/** Switches the agent on. Of two providers one is approved: the one that answers in the sandbox. */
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

/** Switches on tax look-ups, the agent's answers to borrowers, and transcripts of calls. */
export async function addDemoAutomation(ctx: MutationCtx, { orgId }: Demo): Promise<void> {
  if (await storedAutomation(ctx, orgId)) return;
  await ctx.db.insert("automationSettings", {
    ...NO_AUTOMATION,
    orgId,
    propertyTaxEnabled: true,
    propertyTaxTrigger: "valid_address",
    sequenceReplyHandlingEnabled: true,
    postCallTranscriptionEnabled: true,
  });
}
