import { copyPrebuiltCondition } from "@velto/conditions/stored-template";
import type { PrebuiltConditionCode } from "@velto/conditions/templates";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";

/** Children of one group stand in their order. */
export async function stepsOf(
  { db }: QueryCtx,
  conditionTemplateId: Id<"conditionTemplates">,
): Promise<Doc<"conditionTemplateSteps">[]> {
  const steps = await db
    .query("conditionTemplateSteps")
    .withIndex("by_conditionTemplateId", (q) => q.eq("conditionTemplateId", conditionTemplateId))
    .collect();
  return steps.toSorted((a, b) => a.position - b.position);
}

/** Copies a library template into the organisation, once. */
export async function insertConditionTemplate(
  ctx: MutationCtx,
  orgId: Id<"organizations">,
  code: PrebuiltConditionCode,
  choices: Pick<Doc<"conditionTemplates">, "gatePolicy"> = {},
): Promise<void> {
  const known = await ctx.db
    .query("conditionTemplates")
    .withIndex("by_orgId", (q) => q.eq("orgId", orgId))
    .collect();
  if (known.some(({ origin }) => origin?.code === code)) return;
  const { template, steps } = copyPrebuiltCondition(code);
  const conditionTemplateId = await ctx.db.insert("conditionTemplates", { ...template, ...choices, orgId });
  for (const step of steps) await ctx.db.insert("conditionTemplateSteps", { ...step, conditionTemplateId });
}
