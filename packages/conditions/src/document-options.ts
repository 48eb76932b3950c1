/*
 * Looks up, reads and checks the choices that belong to a step's document. The offered options
 * come from the document library by code, while the chosen values live in the step's own data.
 * `withOptionValue` stores a value without checking it, so `assertOptionValue` has to be called
 * first.
 */
import { isSupportingDocumentCode, getSupportingDocumentOptions } from "@velto/documents/supporting-documents/model";
import type { DocumentOption } from "@velto/documents/supporting-documents/types";
import { RuleError } from "@velto/utils/rule-error";
import type { ConditionStepData } from "./model";

/** What can be chosen for the document that a step asks for. */
export function getDocumentOptions({ data }: { data: ConditionStepData }): readonly DocumentOption[] {
  if (data.type !== "document" || data.documentTemplate.type !== "prebuilt") return [];
  const { code } = data.documentTemplate;
  // A code that the document library doesn't know yields no options, so `assertOptionValue` then
  // refuses every key for that step.
  return isSupportingDocumentCode(code) ? getSupportingDocumentOptions(code) : [];
}

/**
 * `Object.hasOwn` keeps a key such as "toString" from returning something inherited.
 */
export const getDocumentOptionValue = (
  { data }: { data: ConditionStepData },
  key: string,
): string | number | undefined =>
  data.type === "document" && data.optionValues && Object.hasOwn(data.optionValues, key)
    ? data.optionValues[key]
    : undefined;

/** The step's data with another choice for its document; only documents have choices. */
export const withOptionValue = (data: ConditionStepData, key: string, value: string | number): ConditionStepData =>
  data.type === "document" ? { ...data, optionValues: { ...data.optionValues, [key]: value } } : data;

/** Throws when the step doesn't offer the choice. */
export function assertOptionValue(step: { data: ConditionStepData }, key: string, value: string | number): void {
  const option = getDocumentOptions(step).find((each) => each.key === key);
  if (!option) throw new RuleError("This step no longer has this option.");
  // Both bounds are inclusive and nothing is converted: with a range of 1 to 12, 12 passes, but 0,
  // 2.5 and "6" are refused.
  const isOffered =
    option.type === "select"
      ? option.choices.some((choice) => choice.value === value)
      : typeof value === "number" && Number.isInteger(value) && value >= option.min && value <= option.max;
  if (isOffered) return;
  throw new RuleError(
    option.type === "select"
      ? "Choose one of the offered options."
      : `Enter a whole number from ${option.min} to ${option.max}.`,
  );
}
