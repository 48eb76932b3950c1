import { literals } from "convex-helpers/validators";
import { defineTable } from "convex/server";
import { v } from "convex/values";
import { vConditionStepData, vFulfillmentSelection, vGatePolicy } from "./conditionSteps";
import { vAdminLogin, vConnectionConfig } from "./connections";
import { CONDITION_CATEGORIES, vFilePurpose, vMembershipId, vOrganizationRole, vOrgId } from "./shared";

const vHours = v.array(v.object({ start: v.string(), end: v.string() }));

const vBusinessHours = v.object({
  hours: v.object({ mon: vHours, tue: vHours, wed: vHours, thu: vHours, fri: vHours, sat: vHours, sun: vHours }),
  timezone: v.string(),
});

const vCompanyAddress = v.object({
  streetAddress: v.string(),
  city: v.string(),
  state: v.string(),
  zip: v.string(),
});

export const vMemberPreferenceFields = {
  defaultHomeView: v.optional(literals("my-loans", "inbox", "messages")),
  displayNames: v.optional(literals("full-name", "username")),
  convertEmoticons: v.optional(v.boolean()),
  usePointerCursors: v.optional(v.boolean()),
  underlineLinks: v.optional(v.boolean()),
  sendMessagesOn: v.optional(literals("enter", "cmd+enter")),
  settingsNav: v.optional(
    v.object({
      pinnedHrefs: v.optional(v.array(v.string())),
      closedGroups: v.optional(v.array(v.string())),
    }),
  ),
};

const vConditionRoute = v.object({
  key: v.string(),
  title: v.string(),
  description: v.optional(v.string()),
  rootStepKey: v.string(),
  manualReviewStepKey: v.optional(v.string()),
});

export const organizationTables = {
  /** Mirrored from the sign-in service; the company page edits the rest. */
  organizations: defineTable({
    authId: v.string(),
    name: v.string(),
    slug: v.string(),
    nmlsNumber: v.optional(v.string()),
    address: v.optional(vCompanyAddress),
    businessHours: v.optional(vBusinessHours),
    imageUrl: v.optional(v.string()),
    /** Stands in letters for what the company's own page leaves open. */
    businessInfo: v.optional(
      v.object({
        street: v.optional(v.string()),
        city: v.optional(v.string()),
        region: v.optional(v.string()),
        postal_code: v.optional(v.string()),
        phone_number: v.optional(v.string()),
        email: v.optional(v.string()),
        website_url: v.optional(v.string()),
      }),
    ),
  })
    .index("by_authId", ["authId"])
    .index("by_slug", ["slug"]),

  users: defineTable({
    authId: v.string(),
    email: v.string(),
    firstName: v.string(),
    lastName: v.string(),
    fullName: v.string(),
    username: v.string(),
    image: v.optional(v.string()),
  })
    .index("by_authId", ["authId"])
    .index("by_email", ["email"])
    .index("by_username", ["username"]),

  /** Mirrored from the sign-in service: signed file addresses stop working when their member signs out. */
  sessions: defineTable({ authId: v.string(), userAuthId: v.optional(v.string()), expiresAt: v.number() }).index(
    "by_authId",
    ["authId"],
  ),

  organizationMemberships: defineTable({
    orgId: vOrgId,
    userId: v.id("users"),
    authId: v.optional(v.string()),
    role: vOrganizationRole,
    isRemoved: v.boolean(),
    fullName: v.string(),
    publicMetadata: v.optional(v.object({ title: v.optional(v.string()) })),
    inboundVoicemailUrl: v.optional(v.string()),
    /** The message that is left on answering machines; without a choice the latest. */
    outboundVoicemailId: v.optional(v.id("outboundVoicemails")),
    licensedStates: v.optional(v.array(v.string())),
  })
    .index("by_orgId", ["orgId"])
    .index("by_orgId_role_isRemoved", ["orgId", "role", "isRemoved"])
    .index("by_userId_orgId", ["userId", "orgId"])
    .index("by_authId", ["authId"]),

  teams: defineTable({
    orgId: vOrgId,
    identifier: v.string(),
    name: v.string(),
    icon: v.union(
      v.object({ type: v.literal("emoji"), value: v.string() }),
      v.object({ type: v.literal("icon"), title: v.string(), color: v.string() }),
    ),
  }).index("by_orgId_identifier", ["orgId", "identifier"]),

  /** The number that the next loan of a team gets. */
  loanNumbers: defineTable({ teamId: v.id("teams"), next: v.number() }).index("by_teamId", ["teamId"]),

  teamMembers: defineTable({ orgId: vOrgId, teamId: v.id("teams"), membershipId: vMembershipId })
    .index("by_teamId", ["teamId"])
    .index("by_membershipId", ["membershipId"]),

  memberPreferences: defineTable({ membershipId: vMembershipId, ...vMemberPreferenceFields }).index("by_membershipId", [
    "membershipId",
  ]),

  marketingSettings: defineTable({
    orgId: vOrgId,
    subdomain: v.string(),
    domain: v.optional(v.string()),
    customDomain: v.optional(v.string()),
    squareLogoStorageKey: v.optional(v.string()),
    /** Stands in letters for a logo that the company has not uploaded. */
    squareLogoUrl: v.optional(v.string()),
    textLogoStorageKey: v.optional(v.string()),
    squareLogoWidth: v.optional(v.number()),
    squareLogoHeight: v.optional(v.number()),
    textLogoWidth: v.optional(v.number()),
    textLogoHeight: v.optional(v.number()),
    brandColor: v.optional(v.string()),
    displayName: v.optional(v.string()),
    supportPhoneNumber: v.optional(v.string()),
    supportEmail: v.optional(v.string()),
  })
    .index("by_orgId", ["orgId"])
    .index("by_subdomain", ["subdomain"]),

  agentOptions: defineTable({
    orgId: vOrgId,
    enabled: v.boolean(),
    zeroDataRetentionEnabled: v.boolean(),
    providerAllowlistEnabled: v.boolean(),
    modelAllowlistEnabled: v.boolean(),
    defaultReasoningLevel: v.optional(v.string()),
    maxReasoningLevel: v.string(),
    providerConfig: v.record(v.string(), v.object({ enabled: v.boolean(), models: v.record(v.string(), v.boolean()) })),
  }).index("by_orgId", ["orgId"]),

  /** When a switch of a shared record was last pressed: a press that arrives late doesn't undo a newer one. */
  switchPresses: defineTable({ orgId: vOrgId, record: v.string(), field: v.string(), at: v.number() }).index(
    "by_record_field",
    ["record", "field"],
  ),

  automationSettings: defineTable({
    orgId: vOrgId,
    realtimeTranscriptionEnabled: v.boolean(),
    postCallTranscriptionEnabled: v.boolean(),
    propertyTaxEnabled: v.boolean(),
    sequenceReplyHandlingEnabled: v.boolean(),
    propertyTaxTrigger: literals("qualifying_credit", "valid_address"),
  }).index("by_orgId", ["orgId"]),

  orgConnections: defineTable({
    orgId: vOrgId,
    config: vConnectionConfig,
    adminLogin: v.optional(vAdminLogin),
    status: literals("healthy", "disabled"),
    /** The deployment in which it was stored. */
    deployment: v.optional(v.string()),
    /** Since when the service refuses the stored login. */
    loginRefusedAt: v.optional(v.number()),
    updatedAt: v.number(),
  }).index("by_orgId_config_kind", ["orgId", "config.kind"]),

  creditCredentials: defineTable({
    orgId: vOrgId,
    connectionId: v.id("orgConnections"),
    membershipId: vMembershipId,
    purpose: literals("user", "softPull"),
    username: v.string(),
    passwordSealed: v.string(),
  }).index("by_connectionId_membershipId_purpose", ["connectionId", "membershipId", "purpose"]),

  accountConnections: defineTable({
    orgId: vOrgId,
    membershipId: vMembershipId,
    accountType: literals("OUTLOOK", "GOOGLE_OAUTH", "GMAIL"),
    status: v.string(),
    username: v.string(),
    /** Set while the member signs in, with the account's earlier state if it was connected before. */
    attempt: v.optional(v.object({ id: v.string(), before: v.optional(v.string()) })),
    updatedAt: v.number(),
  })
    .index("by_membershipId", ["membershipId"])
    .index("by_orgId", ["orgId"]),

  orgInvestors: defineTable({
    orgId: vOrgId,
    nmlsId: v.string(),
    enabled: v.boolean(),
    /** Approved to sponsor the organization at Loan Product Advisor. */
    isSponsor: v.optional(v.boolean()),
  })
    .index("by_orgId_nmlsId", ["orgId", "nmlsId"])
    .index("by_nmlsId_enabled", ["nmlsId", "enabled"]),

  brokerCompensations: defineTable({
    orgId: vOrgId,
    investorNmlsId: v.string(),
    compensation: v.number(),
    additionalCompensation: v.optional(v.number()),
    minimumCompensation: v.optional(v.number()),
    maximumCompensation: v.optional(v.number()),
    states: v.record(v.string(), v.boolean()),
    appliesToAllStates: v.boolean(),
    applyForPurchase: v.boolean(),
    applyForRefinance: v.boolean(),
    isArchived: v.boolean(),
    teamIdentifier: v.optional(v.string()),
    effectiveDate: v.string(),
  })
    .index("by_orgId", ["orgId"])
    .index("by_orgId_investorNmlsId_isArchived", ["orgId", "investorNmlsId", "isArchived"]),

  investorGuidelines: defineTable({
    investorNmlsId: v.string(),
    storageKey: v.string(),
    archive: v.object({ fileName: v.string() }),
  }).index("by_investorNmlsId", ["investorNmlsId"]),

  rateSheetFetches: defineTable({
    orgId: vOrgId,
    investorNmlsId: v.string(),
    status: literals("running", "done", "error"),
    error: v.optional(v.string()),
    /** Set for a sheet whose prices hold from a later time. */
    startsAt: v.optional(v.number()),
  }).index("by_investorNmlsId_status", ["investorNmlsId", "status"]),

  conditionTemplates: defineTable({
    orgId: vOrgId,
    name: v.string(),
    description: v.string(),
    category: literals(...CONDITION_CATEGORIES),
    subjectType: v.string(),
    version: v.number(),
    origin: v.optional(v.object({ code: v.string(), type: v.literal("prebuilt"), version: v.number() })),
    gatePolicy: v.optional(vGatePolicy),
    fulfillment: v.object({ selection: vFulfillmentSelection, routes: v.array(vConditionRoute) }),
  }).index("by_orgId", ["orgId"]),

  conditionTemplateSteps: defineTable({
    conditionTemplateId: v.id("conditionTemplates"),
    key: v.string(),
    position: v.number(),
    parentKey: v.optional(v.string()),
    title: v.optional(v.string()),
    description: v.optional(v.string()),
    data: vConditionStepData,
  }).index("by_conditionTemplateId", ["conditionTemplateId"]),

  /** Only notifications refer to these. */
  conditionWorkItems: defineTable({
    orgId: vOrgId,
    loanId: v.id("newLoans"),
    conditionTemplateId: v.optional(v.id("conditionTemplates")),
    title: v.string(),
    status: v.string(),
  }).index("by_loanId", ["loanId"]),

  /** Every stored file, found by its random key. */
  files: defineTable({
    key: v.string(),
    orgId: v.optional(vOrgId),
    membershipId: v.optional(vMembershipId),
    purpose: vFilePurpose,
    storageId: v.optional(v.id("_storage")),
    contentType: v.string(),
    fileName: v.optional(v.string()),
    size: v.optional(v.number()),
    state: literals("issued", "stored", "confirmed", "used"),
    expiresAt: v.optional(v.number()),
  })
    .index("by_key", ["key"])
    .index("by_purpose", ["purpose"]),
};
