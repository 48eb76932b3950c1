import type { MutationCtx } from "../_generated/server";
import { insertConditionTemplate } from "../lib/organization/conditionTemplates";
import type { Demo } from "./people";

/** The company's own condition templates: two letters that hold a loan back at different stages, and two proofs. */
export async function addDemoConditions(ctx: MutationCtx, { orgId }: Demo): Promise<void> {
  await insertConditionTemplate(ctx, orgId, "verify_alimony_income");
  await insertConditionTemplate(ctx, orgId, "verify_current_mortgage_statement");
  await insertConditionTemplate(ctx, orgId, "credit_inquiry_letter_of_explanation", { gatePolicy: "submittal" });
  await insertConditionTemplate(ctx, orgId, "generic_letter_of_explanation");
}
