/**
 * Describes the verifications that are done without a document, keyed by code, each with its own
 * version. `mode` tells the two kinds of execution apart.
 */
export interface VerificationConditionDefinition {
  name: string;
  description: string;
  /**
   * `capability` exists just on the automatic form, so check `mode` before reading it.
   */
  execution: { mode: "automatic"; capability: "income_employment" } | { mode: "manual" };
  subjectType: string;
  version: number;
}

/**
 * Keeps the exact codes as a type while checking each definition; at run time it returns its
 * argument.
 */
const defineVerifications = <Code extends string>(definitions: Record<Code, VerificationConditionDefinition>) =>
  definitions;

/** What can be verified without a document. */
export const verificationConditions = defineVerifications({
  electronic_income_employment: {
    name: "Electronic Income and Employment Verification",
    description: "Verify income and employment through an available electronic verification provider.",
    execution: { mode: "automatic", capability: "income_employment" },
    subjectType: "employer",
    version: 1,
  },
  verbal_voe: {
    name: "Verbal VOE",
    description: "Confirm current employment verbally with the employer.",
    execution: { mode: "manual" },
    subjectType: "employer",
    version: 1,
  },
});

export type VerificationConditionCode = keyof typeof verificationConditions;
