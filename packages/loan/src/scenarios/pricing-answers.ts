import { type PricingFact, type PricingInputs, vPricingInputs } from "@velto/definitions/pricing-inputs";
import { accepts } from "@velto/utils/check";
import type { PricingAnswer, PricingAnswers } from "./loan-program";
import { RuleError } from "@velto/utils/rule-error";

const PREFIX = "catalog:";

/** The key under which a scenario keeps its answer to a pricing input. */
export function catalogInputKey<Fact extends PricingFact>(field: Fact): `${typeof PREFIX}${Fact}` {
  return `${PREFIX}${field}`;
}

/** The pricing input that an answer's key names, if it names one. */
export function catalogInputField(key: string): PricingFact | undefined {
  const field = key.startsWith(PREFIX) ? key.slice(PREFIX.length) : "";
  return Object.hasOwn(vPricingInputs.fields, field) ? (field as PricingFact) : undefined;
}

/**
 * The answers with one of them saved, or cleared when no value is given. "No credit event" and the months since one
 * answer the same question, so the two are never kept together.
 */
export function applySupplementalPricingAnswer(
  answers: PricingAnswers,
  key: string,
  value?: PricingAnswer | null,
): PricingAnswers {
  const { [key]: _previous, ...result } = answers;
  if (value) result[key] = value;

  const noEventKey = catalogInputKey("noCreditEvent");
  const monthsKey = catalogInputKey("creditEventMonths");
  if (key === noEventKey && (!value || value.value === true)) delete result[monthsKey];
  if (key === monthsKey && value) result[noEventKey] = { type: "boolean", value: false };
  return result;
}

/** The pricing inputs among a scenario's answers; answers to other questions are passed over. */
export function readPricingInputs(answers: PricingAnswers = {}): PricingInputs {
  const entries = Object.entries(answers).flatMap(([key, answer]) => {
    const field = catalogInputField(key);
    return field ? [{ field, answer }] : [];
  });
  const inputs: unknown = Object.fromEntries(entries.map(({ field, answer }) => [field, answer.value]));
  // No input is a date, but a date's text would pass for a county or a name.
  if (entries.some(({ answer }) => answer.type === "date") || !accepts(vPricingInputs, inputs))
    throw new RuleError("Update the saved pricing inputs in Terms.");
  return inputs;
}
