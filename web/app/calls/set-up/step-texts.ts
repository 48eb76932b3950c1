import type { api } from "@velto/backend/convex/_generated/api";
import nlp from "compromise";
import type { FunctionReturnType } from "convex/server";

export type OnboardingStatus = NonNullable<FunctionReturnType<typeof api.onboardTelephony.getWorkflowStatus>>;
export type OnboardingStep = OnboardingStatus["steps"][number];

const FORMS = { success: "PastTense", pending: "Gerund", failed: "Infinitive" } as const;

interface Forms {
  PastTense?: string;
  Gerund?: string;
  Infinitive?: string;
}

/** "Register brand": "Registered brand" once it is done, "Registering brand" while it is. */
export function stepLabel({ name, status }: Pick<OnboardingStep, "name" | "status">): string {
  const [verb = ""] = name.split(/\s/, 1);
  const [forms] = nlp(verb).verbs().conjugate() as Forms[];
  const form = forms?.[FORMS[status]];
  return form ? form.charAt(0).toUpperCase() + form.slice(1) + name.slice(verb.length) : name;
}

/** The latest first, each name once. Names with a colon are for the program alone. */
export function visibleSteps(steps: readonly OnboardingStep[]): OnboardingStep[] {
  const last = new Map<string, OnboardingStep>();
  for (const step of steps) {
    if (step.name.includes(":")) continue;
    last.delete(step.name);
    last.set(step.name, step);
  }
  return [...last.values()].toReversed();
}
