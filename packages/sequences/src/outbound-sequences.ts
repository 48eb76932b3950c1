import { type Infer, v } from "convex/values";
import { literals } from "convex-helpers/validators";

export const vSequenceWait = v.object({ amount: v.number(), unit: literals("minutes", "hours", "days") });

/** Hours of the day, in the borrower's time zone, in which a step may be carried out. */
export const vSequenceExecutionWindow = v.object({ start: v.string(), end: v.string() });

const vStepType = literals("dial", "email", "sms");

const stepFields = {
  id: v.string(),
  wait: vSequenceWait,
  executionWindow: v.optional(vSequenceExecutionWindow),
};
const messageFields = {
  body: v.string(),
  legacyAllowEmptyFields: v.optional(v.boolean()),
  legacySenderPolicy: v.optional(literals("assigned_user", "local_number")),
};

const dialFields = {
  ...stepFields,
  type: v.literal("dial"),
  voicemailInstruction: v.optional(literals("automatic", "manual", "none")),
};
const emailFields = { ...stepFields, ...messageFields, type: v.literal("email"), subject: v.string() };
const smsFields = { ...stepFields, ...messageFields, type: v.literal("sms") };

export const vOutboundSequenceStep = v.union(v.object(dialFields), v.object(emailFields), v.object(smsFields));
export type OutboundSequenceStep = Infer<typeof vOutboundSequenceStep>;

/** The stored row that holds a step, and its revision. */
export const stepIdentity = {
  _id: v.optional(v.id("outboundSequenceSteps")),
  revision: v.optional(v.number()),
};

const vIdentifiedSequenceStep = v.union(
  v.object({ ...dialFields, ...stepIdentity }),
  v.object({ ...emailFields, ...stepIdentity }),
  v.object({ ...smsFields, ...stepIdentity }),
);
export type IdentifiedSequenceStep = Infer<typeof vIdentifiedSequenceStep>;

const plannedFields = {
  revision: v.number(),
  stepId: v.id("outboundSequenceSteps"),
  type: vStepType,
  wait: vSequenceWait,
};
export const vOutboundSequencePlannedStep = v.object(plannedFields);

const vSequenceRunStep = v.union(
  v.object({ ...plannedFields, kind: literals("waiting", "notStarted") }),
  v.object({
    kind: literals("running", "success", "failed"),
    stepId: v.id("outboundSequenceSteps"),
    stepRunId: v.id("outboundSequenceStepRuns"),
    startedAt: v.number(),
    acceptedAt: v.optional(v.number()),
    completedAt: v.optional(v.number()),
    error: v.optional(v.string()),
    revision: v.union(v.number(), v.null()),
    type: v.union(vStepType, v.null()),
    wait: v.union(vSequenceWait, v.null()),
  }),
);
export type SequenceRunStep = Infer<typeof vSequenceRunStep>;

export const vSequenceChange = v.union(
  v.object({ type: v.literal("addStep"), step: vOutboundSequenceStep }),
  v.object({ type: v.literal("removeStep"), stepId: v.string() }),
  v.object({
    type: v.literal("moveStep"),
    stepId: v.string(),
    targetStepId: v.string(),
    placement: literals("before", "after"),
  }),
  v.object({
    type: v.literal("editEmail"),
    stepId: v.string(),
    subject: v.optional(v.string()),
    body: v.optional(v.string()),
  }),
  v.object({ type: v.literal("editSms"), stepId: v.string(), body: v.string() }),
  v.object({ type: v.literal("editWait"), stepId: v.string(), wait: vSequenceWait }),
);
export type SequenceChange = Infer<typeof vSequenceChange>;

/** One empty paragraph: the body of every new message step. */
export const emptySequenceMessage = '{"content":[{"type":"paragraph"}],"type":"doc"}';

/** The largest number of a wait, in any unit. */
export const LONGEST_WAIT = 525_600;
