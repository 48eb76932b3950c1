import { type CatalogDefinition, type Comparison, own, type PredicateExpression } from "./expression";
import type { Operator, Scalar } from "./fields";
import { LIMITS } from "./limits";
import { plainRecord } from "./validation-error";

export type PredicateOutcome = "matched" | "notMatched" | "unknown";

/** A value, null when it is confirmed missing, or the reason why it can't be told. */
type PredicateFact = Scalar | null | { state: "unavailable"; reason: string };

/** The known facts of one record. A field without an entry was not loaded. */
export interface PredicateFacts {
  values: Readonly<Record<string, PredicateFact>>;
  relations?: Readonly<Record<string, { items: PredicateFacts[]; complete: boolean }>>;
}

/** How the outcome of one node came about. */
export interface PredicateTraceNode {
  path: string;
  /** Which related record was looked at. */
  itemPath?: string;
  outcome: PredicateOutcome;
  field?: string;
  operator?: Operator;
  expected?: Scalar | Scalar[];
  actual?: Scalar | null;
  reason?: string;
  children?: PredicateTraceNode[];
}

export interface PredicateEvaluation {
  outcome: PredicateOutcome;
  /** The reasons behind the outcome, when they were asked for. */
  trace?: PredicateTraceNode;
}

interface Scope {
  definition: CatalogDefinition;
  facts: PredicateFacts;
  itemPath?: string;
}

/** Evaluates an expression that was validated against the same definition. */
export function evaluate(
  definition: CatalogDefinition,
  expression: PredicateExpression,
  facts: PredicateFacts,
  { explain = false }: { explain?: boolean } = {},
): PredicateEvaluation {
  let visits = 0;

  const visit = (node: PredicateExpression, path: string, scope: Scope): PredicateTraceNode => {
    visits += 1;
    if (visits > LIMITS.evaluations) throw new Error("Predicate evaluation exceeded 10000 steps.");
    plainRecord(scope.facts, "facts");
    plainRecord(scope.facts.values, "facts.values");
    const place = { path, ...(scope.itemPath !== undefined && { itemPath: scope.itemPath }) };
    switch (node.type) {
      case "comparison":
        return { ...place, ...compare(node, scope) };
      case "not": {
        const child = visit(node.condition, `${path}.condition`, scope);
        return { ...place, outcome: invert(child.outcome), children: [child] };
      }
      case "all":
      case "any": {
        const children = node.conditions.map((child, index) => visit(child, `${path}.conditions[${index}]`, scope));
        return { ...place, outcome: combine(node.type, outcomes(children)), children };
      }
      case "some":
      case "every":
      case "none":
        return { ...place, ...visitRelated(node, path, scope) };
    }
  };

  const visitRelated = (
    { type, relation, condition }: Extract<PredicateExpression, { relation: string }>,
    path: string,
    scope: Scope,
  ): Omit<PredicateTraceNode, "path"> => {
    const relations = scope.facts.relations ?? {};
    plainRecord(relations, "facts.relations");
    const related = own(relations, relation);
    if (related === undefined) return { outcome: "unknown", reason: "Relationship was not loaded." };
    plainRecord(related, `facts.relations.${relation}`);
    const { items, complete } = related;
    if (!Array.isArray(items) || typeof complete !== "boolean")
      throw new TypeError(`Relationship ${relation} needs items and an explicit completeness flag.`);
    if (items.length > LIMITS.evaluations) throw new Error(`Relationship ${relation} exceeds the evaluation limit.`);
    const relatedDefinition = own(scope.definition.relations, relation);
    if (!relatedDefinition) throw new Error(`Undeclared relationship: ${relation}`);

    const children = items.map((item, index) =>
      visit(condition, `${path}.condition`, {
        definition: relatedDefinition,
        facts: item,
        itemPath: `${scope.itemPath ?? "facts"}.relations.${relation}[${index}]`,
      }),
    );
    const known = outcomes(children);
    const outcome = combine(type === "every" ? "all" : "any", complete ? known : [...known, "unknown"]);
    return {
      outcome: type === "none" ? invert(outcome) : outcome,
      ...(!complete && { reason: "Relationship is incomplete." }),
      children,
    };
  };

  const trace = visit(expression, "expression", { definition, facts });
  return { outcome: trace.outcome, ...(explain && { trace }) };
}

const outcomes = (nodes: PredicateTraceNode[]) => nodes.map((node) => node.outcome);

function invert(outcome: PredicateOutcome): PredicateOutcome {
  if (outcome === "unknown") return outcome;
  return outcome === "matched" ? "notMatched" : "matched";
}

/** One failing part settles "all" and one holding part settles "any", whatever is unknown beside it. */
function combine(type: "all" | "any", parts: PredicateOutcome[]): PredicateOutcome {
  const decisive = type === "all" ? "notMatched" : "matched";
  if (parts.includes(decisive)) return decisive;
  return parts.includes("unknown") ? "unknown" : invert(decisive);
}

function compare({ field: name, operator, value }: Comparison, scope: Scope): Omit<PredicateTraceNode, "path"> {
  const node = { field: name, operator, ...(value !== undefined && { expected: value }) };
  const field = own(scope.definition.fields, name)!;
  const fact = own(scope.facts.values, name);
  if (fact === undefined) return { ...node, outcome: "unknown", reason: "Field was not loaded." };
  if (typeof fact === "object" && fact !== null) {
    const { state, reason } = plainRecord(fact, `facts.${name}`);
    if (state !== "unavailable" || typeof reason !== "string")
      throw new TypeError(`Invalid fact for ${name}. Supply a scalar, null, or unavailable(reason).`);
    return { ...node, outcome: "unknown", reason };
  }
  if (fact === null) {
    if (!field.optional) throw new TypeError(`Required field ${name} cannot be confirmed missing.`);
    if (operator === "isMissing") return { ...node, actual: null, outcome: "matched" };
    if (operator === "isPresent") return { ...node, actual: null, outcome: "notMatched" };
    return { ...node, actual: null, outcome: "unknown", reason: "Field is missing." };
  }
  let actual: Scalar;
  try {
    actual = field.parse(fact);
  } catch (cause) {
    throw new TypeError(`Invalid fact for ${name}.`, { cause });
  }
  return { ...node, actual, outcome: holds(operator, actual, value) ? "matched" : "notMatched" };
}

function holds(operator: Operator, fact: Scalar, value: Scalar | Scalar[] | undefined): boolean {
  if (Array.isArray(value)) {
    if (operator === "in") return value.includes(fact);
    if (operator === "notIn") return !value.includes(fact);
    return value[0]! <= fact && fact <= value[1]!;
  }
  const bothNumbers = typeof fact === "number" && typeof value === "number";
  const bothTexts = typeof fact === "string" && typeof value === "string";
  switch (operator) {
    case "eq":
      return fact === value;
    case "neq":
      return fact !== value;
    case "gt":
    case "after":
      return (bothNumbers || bothTexts) && fact > value;
    case "lt":
    case "before":
      return (bothNumbers || bothTexts) && fact < value;
    case "gte":
      return bothNumbers && fact >= value;
    case "lte":
      return bothNumbers && fact <= value;
    case "contains":
      return bothTexts && fact.includes(value);
    case "startsWith":
      return bothTexts && fact.startsWith(value);
    case "endsWith":
      return bothTexts && fact.endsWith(value);
    case "isPresent":
      return true;
    case "isMissing":
      return false;
    default:
      throw new Error(`Unsupported comparison operator: ${operator}`);
  }
}
