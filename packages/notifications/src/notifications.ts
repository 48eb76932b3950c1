import { type Infer, v } from "convex/values";
import { literals } from "convex-helpers/validators";
import { vLoanOperationFailureCode } from "@velto/loan/older/loan-operations";

export const NOTIFICATION_KINDS = [
  "missedCall",
  "voicemail",
  "newSms",
  "smsHandoff",
  "newLead",
  "activationFailure",
  "reviewAssigned",
  "reviewOverdue",
  "unassignedLoanRole",
  "borrowerRevision",
  "pricingApproval",
  "tridDeadline",
  "loanOperationalFailure",
] as const;
export type NotificationKind = (typeof NOTIFICATION_KINDS)[number];

export const NOTIFICATION_CHANNELS = ["inApp", "email", "webPush", "sms"] as const;
export type NotificationChannel = (typeof NOTIFICATION_CHANNELS)[number];

/** Texts have an unread state of their own in the inbox. */
export const isShown = (kind: NotificationKind): boolean => kind !== "newSms";

/** The kinds that members switch on and off themselves. */
export const ACTIVE_NOTIFICATION_KINDS = NOTIFICATION_KINDS.filter(isShown);

export const vNotificationKind = literals(...NOTIFICATION_KINDS);
export const vNotificationChannel = literals(...NOTIFICATION_CHANNELS);

export const notificationKindDefinitions: Readonly<
  Record<NotificationKind, { readonly label: string; readonly description: string }>
> = {
  missedCall: { label: "Missed calls", description: "Calls you missed, grouped by incoming phone number." },
  voicemail: { label: "Voicemails", description: "New voicemail recordings left for you." },
  newSms: { label: "New messages", description: "Inbound text messages, grouped by conversation." },
  smsHandoff: {
    label: "SMS handoffs",
    description: "Sequence SMS conversations handed off for human follow-up.",
  },
  newLead: { label: "New leads", description: "New leads in states where you have an active license." },
  activationFailure: {
    label: "Activation failures",
    description: "Application activation failures that need manager attention.",
  },
  reviewAssigned: { label: "Assigned reviews", description: "Document evidence assigned to you for review." },
  reviewOverdue: {
    label: "Overdue reviews",
    description: "Assigned evidence reviews that have reached their due time.",
  },
  unassignedLoanRole: {
    label: "Unassigned loan roles",
    description: "Loans that need a processor or underwriter assigned.",
  },
  borrowerRevision: {
    label: "Borrower revisions",
    description: "Borrower revision requests that need loan-team attention.",
  },
  pricingApproval: {
    label: "Pricing approvals",
    description: "Pricing approvals requested, decided, or urgent.",
  },
  tridDeadline: { label: "TRID deadlines", description: "Approaching or breached TRID delivery deadlines." },
  loanOperationalFailure: {
    label: "Loan operation failures",
    description: "Loan fulfillment failures that need operational attention.",
  },
};

/** One channel's switches. An absent one is off: those kinds came after the first settings were stored. */
export const notificationKindSettingFields = {
  missedCall: v.boolean(),
  voicemail: v.boolean(),
  newSms: v.boolean(),
  smsHandoff: v.optional(v.boolean()),
  newLead: v.boolean(),
  activationFailure: v.optional(v.boolean()),
  reviewAssigned: v.optional(v.boolean()),
  reviewOverdue: v.optional(v.boolean()),
  unassignedLoanRole: v.optional(v.boolean()),
  borrowerRevision: v.optional(v.boolean()),
  pricingApproval: v.optional(v.boolean()),
  tridDeadline: v.optional(v.boolean()),
  loanOperationalFailure: v.optional(v.boolean()),
};
export const vNotificationKindSettings = v.object(notificationKindSettingFields);
export type NotificationKindSettings = Infer<typeof vNotificationKindSettings>;

export const vNotificationSettings = v.object({
  inApp: vNotificationKindSettings,
  email: vNotificationKindSettings,
  webPush: vNotificationKindSettings,
  sms: vNotificationKindSettings,
});

const appId = v.id("applications");
/** Names the loan in links where the event knows it. */
const loanKeyFields = { loanNumber: v.optional(v.number()), teamIdentifier: v.optional(v.string()) };
const reviewFields = {
  appId,
  conditionTitle: v.string(),
  conditionWorkItemId: v.id("conditionWorkItems"),
  ...loanKeyFields,
};

export const vNotificationEventPayload = v.union(
  v.object({
    kind: v.literal("missedCall"),
    callId: v.id("phoneCalls"),
    from: v.string(),
    displayName: v.optional(v.string()),
    appId: v.optional(appId),
  }),
  v.object({
    kind: v.literal("voicemail"),
    callId: v.id("phoneCalls"),
    from: v.string(),
    recordingKey: v.string(),
    displayName: v.optional(v.string()),
    duration: v.optional(v.number()),
    transcription: v.optional(v.string()),
    appId: v.optional(appId),
  }),
  v.object({
    kind: v.literal("newSms"),
    conversationId: v.string(),
    messageId: v.string(),
    preview: v.optional(v.string()),
    senderName: v.optional(v.string()),
    senderPhone: v.optional(v.string()),
    /** For the loan's officer, when the text came to a colleague's number. */
    ...loanKeyFields,
  }),
  v.object({
    kind: v.literal("smsHandoff"),
    appId,
    activityId: v.optional(v.id("activities")),
    sequenceRunId: v.optional(v.id("sequenceRuns")),
    borrowerName: v.string(),
    reason: v.string(),
    ...loanKeyFields,
  }),
  v.object({
    kind: v.literal("newLead"),
    appId,
    loanNumber: v.number(),
    state: v.string(),
    teamIdentifier: v.string(),
  }),
  v.object({
    kind: v.literal("newLead"),
    loanId: v.id("newLoans"),
    loanNumber: v.string(),
    state: v.string(),
    teamIdentifier: v.string(),
    /** The name of a borrower who applied once more while their loan is open. */
    askedAgain: v.optional(v.string()),
    /** No sequence writes to the lead until a member allows it. */
    isHeld: v.optional(v.boolean()),
    /** What the lead's source says otherwise, without effect on the loan. */
    says: v.optional(v.string()),
    /** The name of the officer who got the lead without a license for its state. */
    unlicensed: v.optional(v.string()),
  }),
  v.object({ kind: v.literal("activationFailure"), appId, error: v.string(), ...loanKeyFields }),
  v.object({ kind: v.literal("reviewAssigned"), ...reviewFields }),
  v.object({ kind: v.literal("reviewOverdue"), ...reviewFields }),
  v.object({
    kind: v.literal("unassignedLoanRole"),
    appId,
    role: literals("processor", "underwriter"),
    ...loanKeyFields,
  }),
  v.object({ kind: v.literal("borrowerRevision"), feedback: v.string(), ...reviewFields }),
  v.object({
    kind: v.literal("pricingApproval"),
    appId,
    status: literals("requested", "decided", "urgent"),
    ...loanKeyFields,
  }),
  v.object({
    kind: v.literal("tridDeadline"),
    appId,
    deadlineAt: v.number(),
    status: literals("approaching", "breached"),
    ...loanKeyFields,
  }),
  v.object({
    kind: v.literal("loanOperationalFailure"),
    appId,
    code: vLoanOperationFailureCode,
    message: v.string(),
    ...loanKeyFields,
  }),
);
export type NotificationEventPayload = Infer<typeof vNotificationEventPayload>;
