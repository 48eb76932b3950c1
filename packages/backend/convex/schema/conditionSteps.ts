import { v } from "convex/values";
import { literals } from "convex-helpers/validators";

export const vGatePolicy = literals("processing", "submittal", "final_approval", "none");

export const vFulfillmentSelection = v.union(
  v.object({ type: v.literal("parallel") }),
  v.object({ type: v.literal("ordered_fallback"), advanceOn: v.array(literals("unavailable", "failed")) }),
);

const vTemplateReference = v.object({ code: v.string(), type: v.literal("prebuilt"), version: v.number() });

export const vConditionStepData = v.union(
  v.object({ type: literals("all", "sequence") }),
  v.object({ type: v.literal("any"), selection: vFulfillmentSelection }),
  v.object({
    type: v.literal("document"),
    acquisition: v.union(
      v.object({ mode: literals("upload", "borrower_form") }),
      v.object({ mode: v.literal("automatic"), capability: v.literal("income_employment") }),
    ),
    documentTemplate: vTemplateReference,
    optionValues: v.optional(v.record(v.string(), v.union(v.string(), v.number()))),
  }),
  v.object({
    type: v.literal("verification"),
    start: literals("on_activation", "manual"),
    verificationTemplate: vTemplateReference,
  }),
  v.object({ type: v.literal("confirmation"), confirmations: v.array(v.any()) }),
  v.object({
    type: v.literal("manual_review"),
    approvalPolicy: v.object({ mode: v.literal("any"), roles: v.array(v.string()) }),
    trigger: v.union(
      v.object({ type: v.literal("always") }),
      v.object({ type: v.literal("below_confidence"), minimumConfidence: v.number() }),
    ),
  }),
);
