import type { api } from "@velto/backend/convex/_generated/api";
import type { FunctionReturnType } from "convex/server";

export type OnboardingStatus = NonNullable<FunctionReturnType<typeof api.onboardTelephony.getWorkflowStatus>>;
export type OnboardingStep = OnboardingStatus["steps"][number];

/** The verbs with which steps begin, as shown for a finished step and for one under way. */
const VERBS: Record<string, { success: string; pending: string }> = {
  add: { success: "Added", pending: "Adding" },
  buy: { success: "Bought", pending: "Buying" },
  find: { success: "Found", pending: "Finding" },
  register: { success: "Registered", pending: "Registering" },
  review: { success: "Reviewed", pending: "Reviewing" },
  set: { success: "Set", pending: "Setting" },
  verify: { success: "Verified", pending: "Verifying" },
};

/** "Register brand": "Registered brand" once it is done, "Registering brand" while it is. */
export function stepLabel({ name, status }: Pick<OnboardingStep, "name" | "status">): string {
  const [verb = ""] = name.split(/\s/, 1);
  const forms = VERBS[verb.toLowerCase()];
  if (!forms) return name;
  const form = status === "failed" ? verb.charAt(0).toUpperCase() + verb.slice(1) : forms[status];
  return form + name.slice(verb.length);
}

/** Latest first, each name once. Names with a colon are for the program only. */
export function visibleSteps(steps: readonly OnboardingStep[]): OnboardingStep[] {
  const last = new Map<string, OnboardingStep>();
  for (const step of steps) {
    if (step.name.includes(":")) continue;
    last.delete(step.name);
    last.set(step.name, step);
  }
  return [...last.values()].toReversed();
}
