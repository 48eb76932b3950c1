import { type Operator, operators, type PredicateField, type Scalar } from "./fields";
import { LIMITS } from "./limits";
import { allowMembers, type PlainRecord, plainRecord, PredicateValidationError } from "./validation-error";

/** The facts that conditions may name; related records have a catalogue of their own. */
export interface CatalogDefinition {
  fields: Readonly<Record<string, PredicateField>>;
  relations?: Readonly<Record<string, CatalogDefinition>>;
}

export interface Comparison {
  type: "comparison";
  field: string;
  operator: Operator;
  /** Absent for "isMissing" and "isPresent". */
  value?: Scalar | Scalar[];
}

export type PredicateExpression =
  | Comparison
  | { type: "all" | "any"; conditions: PredicateExpression[] }
  | { type: "not"; condition: PredicateExpression }
  | { type: "some" | "every" | "none"; relation: string; condition: PredicateExpression };

/** A name out of a document finds own entries only, never what every object inherits. */
export const own = <Entry>(entries: Readonly<Record<string, Entry>> | undefined, name: unknown): Entry | undefined =>
  entries && typeof name === "string" && Object.hasOwn(entries, name) ? entries[name] : undefined;

/** Rebuilds any value as an expression over the catalogue, or throws at its first fault. */
export function parseExpression(definition: CatalogDefinition, input: unknown): PredicateExpression {
  let nodes = 0;

  const parse = (scope: CatalogDefinition, value: unknown, path: string, depth: number): PredicateExpression => {
    nodes += 1;
    if (nodes > LIMITS.nodes || depth > LIMITS.depth)
      throw new PredicateValidationError(path, "Use at most 200 conditions and 12 levels.");
    const node = plainRecord(value, path);
    switch (node["type"]) {
      case "comparison":
        return parseComparison(scope, node, path);
      case "all":
      case "any": {
        allowMembers(node, path, ["type", "conditions"]);
        const { conditions } = node;
        if (!Array.isArray(conditions) || conditions.length === 0 || conditions.length > LIMITS.nodes)
          throw new PredicateValidationError(`${path}.conditions`, "Provide a nonempty, bounded list of conditions.");
        return {
          type: node["type"],
          conditions: conditions.map((child, index) => parse(scope, child, `${path}.conditions[${index}]`, depth + 1)),
        };
      }
      case "not":
        allowMembers(node, path, ["type", "condition"]);
        return { type: "not", condition: parse(scope, node["condition"], `${path}.condition`, depth + 1) };
      case "some":
      case "every":
      case "none": {
        allowMembers(node, path, ["type", "relation", "condition"]);
        const related = own(scope.relations, node["relation"]);
        if (!related) throw new PredicateValidationError(`${path}.relation`, "Choose a declared relationship.");
        return {
          type: node["type"],
          relation: node["relation"] as string,
          condition: parse(related, node["condition"], `${path}.condition`, depth + 1),
        };
      }
      default:
        throw new PredicateValidationError(`${path}.type`, "Choose a supported condition type.");
    }
  };

  return parse(definition, input, "expression", 1);
}

function parseComparison(scope: CatalogDefinition, node: PlainRecord, path: string): Comparison {
  const field = own(scope.fields, node["field"]);
  if (!field) throw new PredicateValidationError(`${path}.field`, "Choose a declared field.");
  const operator = operators(field).find((offered) => offered === node["operator"]);
  if (!operator) throw new PredicateValidationError(`${path}.operator`, "Choose an operator supported by this field.");

  const comparison = { type: "comparison", field: node["field"] as string, operator } as const;
  if (operator === "isMissing" || operator === "isPresent") {
    allowMembers(node, path, ["type", "field", "operator"]);
    return comparison;
  }
  allowMembers(node, path, ["type", "field", "operator", "value"]);
  const value =
    operator === "in" || operator === "notIn" || operator === "between"
      ? parseOperands(field, operator, node["value"], `${path}.value`)
      : parseOperand(field, node["value"], `${path}.value`);
  return { ...comparison, value };
}

function parseOperands(field: PredicateField, operator: Operator, value: unknown, path: string): Scalar[] {
  if (!Array.isArray(value) || value.length === 0 || value.length > LIMITS.operands)
    throw new PredicateValidationError(path, "Provide 1–100 values.");
  const operands = value.map((operand, index) => parseOperand(field, operand, `${path}[${index}]`));
  const [lower, upper] = operands;
  if (operator === "between" && (operands.length !== 2 || lower! > upper!))
    throw new PredicateValidationError(path, "Provide an inclusive range with its lower bound first.");
  return operands;
}

function parseOperand(field: PredicateField, value: unknown, path: string): Scalar {
  if (typeof value === "string" && value.length > LIMITS.textLength)
    throw new PredicateValidationError(path, "Use at most 2000 characters.");
  try {
    return field.parse(value);
  } catch (error) {
    const text = error instanceof Error && error.message ? error.message : "Invalid field value.";
    throw new PredicateValidationError(path, text, { cause: error });
  }
}
