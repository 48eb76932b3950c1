import { evaluate, type PredicateEvaluation, type PredicateFacts } from "./evaluate";
import { type CatalogDefinition, type Comparison, own, parseExpression, type PredicateExpression } from "./expression";
import { type Operator, operators, type PredicateField, type Scalar } from "./fields";
import { allowMembers, plainRecord, PredicateValidationError } from "./validation-error";

/** The stored form of a condition. */
export interface PredicateDocument {
  version: 1;
  expression: PredicateExpression;
}

export type FieldDescription = Omit<PredicateField, "parse"> & { field: string; operators: Operator[] };

/** One builder for each operator of a field. */
type ComparisonBuilders = Partial<Record<Operator, (...operands: (Scalar | Scalar[])[]) => PredicateExpression>>;

export interface PredicateCatalog {
  definition: CatalogDefinition;
  /** Reads a stored or received document; throws at its first fault. */
  parse: (input: unknown) => PredicateDocument;
  document: (expression: unknown) => PredicateDocument;
  evaluate: (expression: unknown, facts: PredicateFacts, options?: { explain?: boolean }) => PredicateEvaluation;
  describe: () => FieldDescription[];
  field: (name: string) => ComparisonBuilders;
  all: (...nodes: PredicateExpression[]) => PredicateExpression;
  any: (...nodes: PredicateExpression[]) => PredicateExpression;
  not: (node: PredicateExpression) => PredicateExpression;
  some: RelationBuilder;
  every: RelationBuilder;
  none: RelationBuilder;
}

type RelationBuilder = (
  relation: string,
  build: (related: PredicateCatalog) => PredicateExpression,
) => PredicateExpression;

/** The language over one set of facts. */
export function defineCatalog(definition: CatalogDefinition): PredicateCatalog {
  const parse = (input: unknown) => parseExpression(definition, input);
  const document = (expression: unknown): PredicateDocument => ({ version: 1, expression: parse(expression) });
  const related =
    (type: "some" | "every" | "none"): RelationBuilder =>
    (relation, build) => {
      const relatedDefinition = own(definition.relations, relation);
      if (!relatedDefinition) throw new PredicateValidationError("relation", "Choose a declared relationship.");
      return parse({ type, relation, condition: build(defineCatalog(relatedDefinition)) });
    };
  return {
    definition,
    parse: (input) => {
      const { version, expression, ...rest } = plainRecord(input, "predicate");
      allowMembers(rest, "predicate", []);
      if (version !== 1) throw new PredicateValidationError("predicate.version", "Unsupported predicate version.");
      return document(expression);
    },
    document,
    evaluate: (expression, facts, options) => evaluate(definition, parse(expression), facts, options),
    describe: () =>
      Object.entries(definition.fields).map(([field, { parse: _parse, ...description }]) => ({
        ...description,
        field,
        operators: operators(definition.fields[field]!),
      })),
    field: (name) => {
      const field = own(definition.fields, name);
      if (!field) throw new PredicateValidationError("field", "Choose a declared field.");
      return Object.fromEntries(
        operators(field).map((operator) => [
          operator,
          (...operands: (Scalar | Scalar[])[]) => parse(comparison(name, operator, operands)),
        ]),
      );
    },
    all: (...conditions) => parse({ type: "all", conditions }),
    any: (...conditions) => parse({ type: "any", conditions }),
    not: (condition) => parse({ type: "not", condition }),
    some: related("some"),
    every: related("every"),
    none: related("none"),
  };
}

function comparison(field: string, operator: Operator, operands: (Scalar | Scalar[])[]): Comparison {
  const node: Comparison = { type: "comparison", field, operator };
  if (operator === "isMissing" || operator === "isPresent") return node;
  return { ...node, value: operator === "between" ? (operands as Scalar[]) : operands[0] };
}
