import type { api } from "@velto/backend/convex/_generated/api";
import type { Id } from "@velto/backend/convex/_generated/dataModel";
import type { FunctionReturnType } from "convex/server";
import { newPendingId } from "@/lib/data/optimistic";
import type { Finding } from "../pending/pending-requests";

export type RunOptions = FunctionReturnType<typeof api.loanFindings.modalOptions>["dual"];
type Provider = Finding["provider"];
type FindingsType = Provider | "dual";

export interface RunValues {
  type: FindingsType;
  borrowerPermissionConfirmed: boolean;
  acknowledgeUnknownOutcome: boolean;
}

export const findingsTypes = [
  { label: "Dual", value: "dual" },
  { label: "LPA", value: "freddie-mac" },
  { label: "DU", value: "fannie-mae" },
] as const satisfies readonly { label: string; value: FindingsType }[];

export const OPTIONS_KEY = { dual: "dual", "freddie-mac": "lpa", "fannie-mae": "du" } as const;

const providersOf = (type: FindingsType): Provider[] => (type === "dual" ? ["fannie-mae", "freddie-mac"] : [type]);

/** What the member has to do or to wait for. */
export function runState(options: RunOptions, values: RunValues) {
  const isConfigured = providersOf(values.type).every((provider) => options.availableProviders.includes(provider));
  const isUnresolved = options.unresolvedRunId !== undefined;
  const mayOrderAgain = options.canAcknowledgeUnknown && values.acknowledgeUnknownOutcome;
  const isWaiting = options.pendingCreditOrder || (isUnresolved && !mayOrderAgain);
  const lacksPermission = options.requiresNewCredit && !values.borrowerPermissionConfirmed;
  const isReady =
    options.scenarioId !== undefined &&
    options.hasRequiredLoanTerms &&
    !options.unavailableReason &&
    options.creditIntegration.ready;
  return { isConfigured, isUnresolved, canSubmit: isReady && isConfigured && !isWaiting && !lacksPermission };
}

interface Run {
  options: RunOptions & { scenarioId: Id<"loanScenarios"> };
  membership: { _id: Id<"organizationMemberships">; orgId: Id<"organizations"> };
}

/** The rows as the backend will store them, one for each agency. */
export function pendingFindings(type: FindingsType, { options, membership }: Run): Finding[] {
  const now = Date.now();
  return providersOf(type).map((provider) => ({
    _id: newPendingId() as Id<"ausFindings">,
    _creationTime: now,
    requestedAt: now,
    updatedAt: now,
    orgId: membership.orgId,
    loanId: options.loanId,
    scenarioId: options.scenarioId,
    provider,
    status: "pending",
    messages: [],
    returnedDocuments: [],
    orderedByMembershipId: membership._id,
  }));
}
