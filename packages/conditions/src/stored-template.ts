import { flattenConditionTemplate } from "./flatten";
import type { ConditionTemplate, ConditionTemplateStep, FlatConditionFulfillment, TemplateReference } from "./model";
import { prebuiltConditions, type PrebuiltConditionCode } from "./templates";

/** What an organisation keeps of a template, beside its steps. */
interface StoredTemplate extends Pick<ConditionTemplate, "name" | "description" | "category" | "subjectType"> {
  /** Counts the organisation's own versions. */
  version: number;
  origin?: TemplateReference;
  fulfillment: FlatConditionFulfillment;
}

export const isPrebuiltConditionCode = (code: string): code is PrebuiltConditionCode =>
  Object.hasOwn(prebuiltConditions, code);

/** An organisation's own copy of a library template. */
export function copyPrebuiltCondition(code: PrebuiltConditionCode): {
  template: StoredTemplate;
  steps: ConditionTemplateStep[];
} {
  const prebuilt = prebuiltConditions[code];
  const { fulfillment, steps } = flattenConditionTemplate(prebuilt);
  const { name, description, category, subjectType, version } = prebuilt;
  const origin = { code, type: "prebuilt" as const, version };
  return { template: { name, description, category, subjectType, version: 1, origin, fulfillment }, steps };
}
