import type { PricingFact, PricingInputs } from "@velto/definitions/pricing-inputs";
import type { Condition, EligibilityRule, FactValue, FieldCondition } from "./types";

export interface Evaluation {
  /** Null while facts or parameters are missing on which the answer depends. */
  readonly matches: boolean | null;
  readonly missingFacts: readonly PricingFact[];
  readonly missingParameters: readonly string[];
}

export type Parameters = Readonly<Record<string, number>>;

/** Whether a fact can be compared. A score of 0 or a negative amount is no evidence, only a blank that was stored. */
export function isUsableFact(field: PricingFact, value: FactValue | undefined): value is FactValue {
  if (value === undefined || value === null) return false;
  if (typeof value !== "number") return true;
  if (!Number.isFinite(value) || value < 0) return false;
  if (field === "qualifyingCreditScore") return Number.isInteger(value) && value >= 300 && value <= 850;
  if (field === "termMonths") return Number.isInteger(value) && value > 0;
  if (field === "loanAmount") return value > 0;
  return true;
}

/** Throws on a faulty definition only; a missing fact leaves the answer open. */
export function evaluateCondition(condition: Condition, facts: PricingInputs, parameters: Parameters = {}): Evaluation {
  if ("constant" in condition) return decided(condition.constant);
  if ("not" in condition) {
    const result = evaluateCondition(condition.not, facts, parameters);
    return { ...result, matches: result.matches === null ? null : !result.matches };
  }
  if ("all" in condition) return evaluateGroup(condition.all, false, facts, parameters);
  if ("any" in condition) return evaluateGroup(condition.any, true, facts, parameters);
  return evaluateField(condition, facts, parameters);
}

/** Whether a rule lets the loan pass. */
export function evaluateRule({ effect, condition }: EligibilityRule, facts: PricingInputs): Evaluation {
  return evaluateCondition(effect === "exclude" ? { not: condition } : condition, facts);
}

const HOLDS: Evaluation = { matches: true, missingFacts: [], missingParameters: [] };
const FAILS: Evaluation = { ...HOLDS, matches: false };

/** Shared results: one scenario asks for thousands of them. */
const decided = (matches: boolean) => (matches ? HOLDS : FAILS);

/** One child with the deciding answer settles the group. All are evaluated all the same, so that no fault stays hidden. */
function evaluateGroup(
  children: readonly Condition[],
  deciding: boolean,
  facts: PricingInputs,
  parameters: Parameters,
): Evaluation {
  if (children.length === 0) throw new Error("Condition groups must not be empty.");
  const results = children.map((child) => evaluateCondition(child, facts, parameters));
  if (results.some(({ matches }) => matches === deciding)) return decided(deciding);
  const open = results.filter(({ matches }) => matches === null);
  if (open.length === 0) return decided(!deciding);
  return {
    matches: null,
    missingFacts: [...new Set(open.flatMap(({ missingFacts }) => missingFacts))],
    missingParameters: [...new Set(open.flatMap(({ missingParameters }) => missingParameters))],
  };
}

function evaluateField(condition: FieldCondition, facts: PricingInputs, parameters: Parameters): Evaluation {
  const { field } = condition;
  const actual = factValue(facts, field);
  if (!isUsableFact(field, actual)) return { matches: null, missingFacts: [field], missingParameters: [] };
  switch (condition.op) {
    case "eq":
      return decided(actual === condition.value);
    case "neq":
      return decided(actual !== condition.value);
    case "in":
      return decided(condition.values.includes(actual));
    case "notIn":
      return decided(!condition.values.includes(actual));
  }
  const { op, value } = condition;
  const expected = typeof value === "number" ? value : ownValue(parameters, value.parameter);
  if (expected === undefined || !Number.isFinite(expected)) {
    if (typeof value === "number") throw new TypeError("Numeric conditions require finite operands.");
    return { matches: null, missingFacts: [], missingParameters: [value.parameter] };
  }
  if (typeof actual !== "number") throw new TypeError(`Expected a numeric fact for ${field}.`);
  switch (op) {
    case "gt":
      return decided(actual > expected);
    case "gte":
      return decided(actual >= expected);
    case "lt":
      return decided(actual < expected);
    case "lte":
      return decided(actual <= expected);
    default:
      op satisfies never;
      throw new Error("Unsupported condition operator.");
  }
}

function factValue(facts: PricingInputs, field: PricingFact): FactValue | undefined {
  // Months since a credit event mean that there was one, whatever "no credit event" says.
  if (field === "noCreditEvent" && ownValue(facts, "creditEventMonths") !== undefined) return false;
  return ownValue(facts, field);
}

function ownValue<Value>(record: Readonly<Record<string, Value>>, key: string): Value | undefined {
  return Object.hasOwn(record, key) ? record[key] : undefined;
}
